#include "xr/devices/CameraRig.h"

#include "foundation/ports/ViewDistances.h"
#include "state/tour/NodeObjects.h"
#include "xr/devices/XRManager.h"
#include "xr/turning/CameraRotationController.h"
#include "xr/turning/KeyCameraRotation.h"
#include "xr/turning/LockPosition.h"
#include "xr/turning/PinchAndZoom.h"
#include "xr/turning/TouchCameraRotation.h"

namespace lumora {

namespace {

Camera& AddCamera(Object& head, const char* name, int hiddenLayer) {
    Object& object = Object::Create(name, head);
    object.tag = "MainCamera";
    auto& camera = object.Add<Camera>();
    camera.mask = ~(LayerBit(hiddenLayer) | LayerBit(Layer::Maps));
    return camera;
}

} // namespace

void CameraRig::SetFieldOfView(float degrees) const {
    for (auto& camera : {left, centre, right})
        if (camera) camera->fieldOfView = degrees;
}

CameraRig BuildCameraRig() {
    Object& rig = Object::Create("CameraRig");
    rig.SetPosition(ViewDistances::tourPosition);
    Object& offset = Object::Create("CameraOffset", rig);
    Object& head = Object::Create("Head", offset);
    Camera& left = AddCamera(head, "LeftCamera", Layer::RightEye);
    Camera& centre = AddCamera(head, "CenterCamera", Layer::RightEye);
    Camera& right = AddCamera(head, "RightCamera", Layer::LeftEye);
    // The screen shows what the left eye sees.
    right.viewport.size = {0, 0};
    left.SetEnabled(false);
    right.SetEnabled(false);

    head.Add<CameraRotationController>();
    head.Add<TouchCameraRotation>();
    head.Add<KeyCameraRotation>();
    CameraRig made{rig, offset, head, left, centre, right};
    head.Add<PinchAndZoom>(made);
    rig.Add<XRManager>(made);
    offset.Add<LockPosition>(head, offset);
    NodeObjects::rig = rig;
    return made;
}

} // namespace lumora
