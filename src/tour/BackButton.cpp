#include "tour/BackButton.h"

#include "engine/scene/MethodTable.h"
#include "foundation/ports/StateManager.h"
#include "media/films/SkyboxVideoManager.h"
#include "tour/TourManager.h"
#include "tour/WayOut.h"
#include "xr/devices/ControllerButtons.h"

namespace lumora {

/// Can be called by name, for an edition that binds it to a control of its own.
[[maybe_unused]] static const bool backButtonCallable =
    MethodTable::Add<BackButton>("OnClick", [](BackButton& self, auto) { self.OnClick(); });

void BackButton::Awake() {
    ControllerButtons::secondaryButtonPress.Add(*this, ToggleMenuOrQuit);
    ControllerButtons::menuButtonPress.Add(*this, ToggleMenuOrQuit);
}

void BackButton::OnClick() {
    constexpr double clickTimeLimit = 0.25;
    if (++clickCount == 1) After(clickTimeLimit, [this] { CheckDoubleClick(); });
}

void BackButton::CheckDoubleClick() {
    std::exchange(clickCount, 0) > 1 ? TourManager::The().ToggleMenu() : RestartVideoOrTour();
}

void BackButton::RestartVideoOrTour() {
    if (StateManager::IsMenu()) return;
    auto* films = SkyboxVideoManager::Instance();
    std::string film = films ? films->CurrentDict()["input_video_url"] : "";
    film.empty() ? TourManager::The().LoadFirstPano() : films->Init(film, films->CurrentDict());
}

void BackButton::ToggleMenuOrQuit() { WayOut::ExitIsolatedOrToggleMenu(); }

} // namespace lumora
