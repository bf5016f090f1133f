#include "xr/devices/CardboardStuff.h"

#include "engine/base/Log.h"
#include "engine/graphics/Display.h"
#include "engine/xr/DeviceServices.h"
#include "foundation/edition/Customization.h"
#include "xr/devices/InputHelper.h"
#include "xr/devices/XRManager.h"

namespace lumora {

void CardboardStuff::Start() {
    // Nobody touches a phone in its viewer.
    XRManager::Instance()->xrActiveStateChange.Add(*this, [](bool on) { DeviceServices::Get().KeepScreenOn(on); });
}

void CardboardStuff::Update() {
    if (XRManager::vrActive && XRManager::CanToggleVR() && CloseCatcherPressed()) RequestExitVR();
}

void CardboardStuff::ToggleXR() { XRManager::vrActive ? RequestExitVR() : RequestEnterXR(); }

void CardboardStuff::RequestEnterXR() {
    if (XRManager::vrActive) return Log::Error("[CardboardStuff RequestEnterXR] VR already active");
    XRManager::Instance()->StartXR();
}

void CardboardStuff::RequestExitVR() {
    if (!XRManager::vrActive) return Log::Error("[CardboardStuff RequestExitVR] VR already disabled");
    if (XRManager::Instance()->InitInProgress())
        return Log::Info("[CardboardStuff RequestExitVR] XR stop already in progress, ignoring");
    XRManager::Instance()->StopXR();
}

void CardboardStuff::ActivatePreloadScreen() {
    if (auto& menu = Customization::Get().appSettings.cardboardMenu) menu->SetActive(true);
}

void CardboardStuff::ActivateCardboardXR() {
    if (auto& menu = Customization::Get().appSettings.cardboardMenu) menu->SetActive(false);
    RequestEnterXR();
}

bool CardboardStuff::PointInCloseCatcher(glm::vec2 point) const {
    float height = float(Display::Size().y), side = closeCatcherSize * height;
    return side > 0 && point.x >= 0 && point.x <= side && point.y >= height - side && point.y <= height;
}

bool CardboardStuff::CloseCatcherPressed() const {
    return (InputHelper::TouchDown() && PointInCloseCatcher(InputHelper::TouchPosition())) ||
           (InputHelper::MouseLeftDown() && PointInCloseCatcher(InputHelper::MousePosition()));
}

} // namespace lumora
