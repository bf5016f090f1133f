/*
 * Leads a phone into and out of VR. A request comes from a call, some of them by name, or from a
 * press in the screen's corner, which Update watches for. The requests compare themselves with
 * XRManager's state, drop what does not fit it, and leave the actual start and stop to XRManager.
 */
#include "xr/devices/CardboardStuff.h"

#include "engine/base/Log.h"
#include "engine/graphics/Display.h"
#include "engine/scene/MethodTable.h"
#include "engine/xr/DeviceServices.h"
#include "foundation/edition/Customization.h"
#include "xr/devices/InputHelper.h"
#include "xr/devices/XRManager.h"

#include <algorithm>

namespace lumora {

/// Can be called by name, for editions that bind it to controls of their own.
[[maybe_unused]] static const bool preloadCallable =
    MethodTable::Add<CardboardStuff>("ActivatePreloadScreen",
                                     [](auto& phone, auto) { phone.ActivatePreloadScreen(); }) &&
    MethodTable::Add<CardboardStuff>("ActivateCardboardXR", [](auto& phone, auto) { phone.ActivateCardboardXR(); });

void CardboardStuff::Start() {
    // A phone in its viewer is not touched, and would turn its screen off.
    XRManager::The().xrActiveStateChange.Add(*this, [](bool on) { DeviceServices::Get().KeepScreenOn(on); });
}

void CardboardStuff::Update() {
    // CanToggleVR holds back the corner alone; a direct call of RequestExitVR does not ask it.
    if (XRManager::vrActive && XRManager::CanToggleVR() && CloseCatcherPressed()) RequestExitVR();
}

void CardboardStuff::ToggleXR() { XRManager::vrActive ? RequestExitVR() : RequestEnterXR(); }

void CardboardStuff::RequestEnterXR() {
    if (XRManager::vrActive) return Log::Error("[CardboardStuff RequestEnterXR] VR already active");
    XRManager::The().StartXR();
}

void CardboardStuff::RequestExitVR() {
    if (!XRManager::vrActive) return Log::Error("[CardboardStuff RequestExitVR] VR already disabled");
    // A further request while XRManager is still busy is dropped with a note, not treated as an
    // error.
    if (XRManager::The().InitInProgress())
        return Log::Info("[CardboardStuff RequestExitVR] XR stop already in progress, ignoring");
    XRManager::The().StopXR();
}

void CardboardStuff::ActivatePreloadScreen() {
    // Without a panel in the edition nothing happens here, and VR is not entered either.
    if (auto& menu = Customization::Get().appSettings.cardboardMenu) menu->SetActive(true);
}

void CardboardStuff::ActivateCardboardXR() {
    // The panel is optional here too: without one, this just enters VR.
    if (auto& menu = Customization::Get().appSettings.cardboardMenu) menu->SetActive(false);
    RequestEnterXR();
}

bool CardboardStuff::PointInCloseCatcher(glm::vec2 point) const {
    // The part of the screen that the camera covers can't be touched.
    Rect safe = DeviceServices::Get().SafeArea();
    // With a screen height of 1000 and a size of 0.22 the side is 220. If the safe area starts at
    // x = 50 and ends at y = 1000, the point (100, 900) lies (50, 100) from the corner and counts;
    // (300, 900) lies 250 across and does not.
    float side = closeCatcherSize * float(Display::Size().y);
    glm::vec2 fromCorner(point.x - safe.min.x, safe.Max().y - point.y);
    // Without the test of the side, a size of 0 would still accept the very corner point. A
    // negative distance means that the point is outside the safe area.
    return side > 0 && std::min(fromCorner.x, fromCorner.y) >= 0 && std::max(fromCorner.x, fromCorner.y) <= side;
}

bool CardboardStuff::CloseCatcherPressed() const {
    return (InputHelper::TouchDown() && PointInCloseCatcher(InputHelper::TouchPosition())) ||
           (InputHelper::MouseLeftDown() && PointInCloseCatcher(InputHelper::MousePosition()));
}

} // namespace lumora
