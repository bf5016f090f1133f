#include "ui/headset/HeadsetGear.h"

#include "ui/headset/ControllerLooks.h"
#include "ui/headset/ControllerPanel.h"
#include "ui/look/Look.h"
#include "xr/controllers/ControllerModels.h"
#include "xr/controllers/HandMesh.h"
#include "xr/devices/CardboardStuff.h"
#include "xr/devices/XRManager.h"
#include "xr/pointing/ControllerHandler.h"

namespace lumora {

/// Adds a line that must be aligned with the middle of the viewer, and a sign for the corner that leads out.
static void BuildPhoneViewerSigns(XRManager& manager) {
    constexpr float margin = 24, iconSize = 32;
    Rectangle& canvas = Canvas::CreateOnScreen("PhoneViewer", Look::ScreenOrder::Splash);
    canvas.GetObject().Add<CanvasGroup>().blocksRays = false;
    Look::AddPlate(Rectangle::Create("Middle", canvas, {4, 0}).SetAnchors({0.5f, 0}, {0.5f, 1}), 0, Look::deep);
    Rectangle& close = Rectangle::Create("Close", canvas).Pin({0, 1}, {margin, -margin}, glm::vec2(2 * iconSize));
    Look::AddPlate(close, iconSize, Look::ink);
    Look::AddIcon("Icon", close, Look::Icon::close, iconSize);
    canvas.GetObject().SetActive(false);
    manager.xrActiveStateChange.Add(close, [&canvas, &close](bool on) {
        canvas.GetObject().SetActive(on && !Headset::Get().HasScreens());
        close.GetObject().SetActive(XRManager::CanToggleVR());
    });
}

void BuildHeadsetGear(const CameraRig& rig) {
    if (CardboardStuff::Instance()) BuildPhoneViewerSigns(XRManager::The());
    if (!Headset::Get().Available()) return;
    ControllerHandler& handler = ControllerHandler::The();
    for (Side side : bothSides) {
        Object& controller = side == Side::Left ? *handler.leftController : *handler.rightController;
        Object::Create("Model", controller).Add<ControllerModels>(side, BuildControllerModel);
        Object& hand =
            Object::CreateInactive(side == Side::Left ? "LeftHandVisual" : "RightHandVisual", rig.offset.Get());
        hand.SetLayer(Layer::NotMagnified);
        hand.Add<HandMesh>(side, Look::mist);
        handler.handVisuals[side] = hand;
    }
    ControllerPanel::Build(ControllerCanvasHandler::Build(rig));
}

} // namespace lumora
