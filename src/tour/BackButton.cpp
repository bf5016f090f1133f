#include "tour/BackButton.h"

#include "foundation/ports/StateManager.h"
#include "state/tour/NodeState.h"
#include "tour/TourManager.h"
#include "xr/devices/ControllerButtons.h"

namespace lumora {

void BackButton::Awake() {
    ControllerButtons::secondaryButtonPress.Add(*this, ToggleMenuOrQuit);
    ControllerButtons::menuButtonPress.Add(*this, ToggleMenuOrQuit);
}

void BackButton::OnClick() {
    constexpr double clickTimeLimit = 0.25;
    if (++clickCount == 1) After(clickTimeLimit, [this] { CheckDoubleClick(); });
}

void BackButton::CheckDoubleClick() {
    std::exchange(clickCount, 0) > 1 ? TourManager::Instance()->ToggleMenu() : RestartVideoOrTour();
}

void BackButton::RestartVideoOrTour() {
    if (StateManager::IsMenu()) return;
    TourManager& tours = *TourManager::Instance();
    NodeState::panoramaVideo ? tours.ReloadPanorama() : tours.LoadFirstPano();
}

void BackButton::ToggleMenuOrQuit() { TourManager::Instance()->ExitIsolatedOrToggleMenu(); }

} // namespace lumora
