/*
 * Builds the viewer's objects and cameras, and switches between the ways to look through them. The
 * rig carries an offset, the offset a head, and the head three cameras, so a turn of the head
 * moves them together. Show sets up the three cameras for the window; DrawInto instead sends the
 * eyes to a headset's pictures and leaves the window to the centre camera.
 */
#include "xr/devices/CameraRig.h"

#include "engine/graphics/Display.h"
#include "engine/ui/Interface.h"
#include "foundation/ports/ViewDistances.h"
#include "state/tour/NodeObjects.h"
#include "xr/devices/XRManager.h"
#include "xr/turning/CameraRotationController.h"
#include "xr/turning/GyroscopeCameraRotation.h"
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
    // The camera sees neither the given layer nor the maps. Left and centre get the same mask, so
    // the centre one shows what belongs to the left eye.
    camera.mask = ~(LayerBit(hiddenLayer) | LayerBit(Layer::Maps));
    return camera;
}

// Also takes back the target and the mirrored camera that DrawInto may have set, or the camera
// would go on drawing for the headset.
void UseWindow(Camera& camera, const Rect& viewport) {
    camera.target = nullptr;
    camera.mirrors = nullptr;
    camera.aspect = 0;
    camera.shift = {0, 0};
    camera.viewport = viewport;
}

/// As much of an eye's view as fills the window, with the horizon in its middle where that fits.
Rect PartForWindow(const Rect& eye) {
    glm::vec2 shape = glm::max(Display::Size(), 1), room = eye.size / shape;
    // The scarcer direction sets the scale: an eye's view of 2 by 2 in a window of 1600 by 800
    // pixels gives min(0.00125, 0.0025), and so a part of 2 by 1.
    glm::vec2 size = shape * std::min(room.x, room.y);
    // Starting at minus half the size puts 0, the horizon, in the middle; the other two limits
    // push the part back inside the eye's view.
    return {glm::max(eye.min, glm::min(-size / 2.0f, eye.Max() - size)), size};
}

} // namespace

void CameraRig::Show(View view) const {
    Interface::viewIsFlat = view == View::Flat;
    // With both eyes, the left one gets 0 to 0.5 of the window's width and the right one 0.5 to 1.
    float width = view == View::BothEyes ? 0.5f : 1;
    UseWindow(*centre, {{0, 0}, {1, 1}});
    UseWindow(*left, {{0, 0}, {width, 1}});
    UseWindow(*right, {{1 - width, 0}, {width, 1}});
    centre->SetEnabled(view == View::Flat || view == View::Mirror);
    left->SetEnabled(view == View::LeftEye || view == View::BothEyes);
    right->SetEnabled(view == View::BothEyes);
}

void CameraRig::DrawInto(const EyePictures& pictures) const {
    if (!pictures) return Show(View::Mirror);
    Interface::viewIsFlat = false;
    for (Side side : bothSides) {
        Camera& eye = Eye(side);
        eye.target = (*pictures)[side].target;
        eye.SetWindow((*pictures)[side].window);
        // Enabled after the centre camera, which so stays the main one: things that follow the viewer must follow the
        // head.
        eye.SetEnabled(true);
    }
    // The centre camera is not enabled here, so it must still be on from before. It repeats the
    // left eye's picture, hence the left window below.
    centre->mirrors = left;
    centre->SetWindow(PartForWindow(pictures->left.window));
}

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
    // The centre camera draws after the left eye, whose picture it mirrors in the window.
    centre.depth = 0.5f;
    // Until Show or DrawInto is called, the eyes rest.
    left.SetEnabled(false);
    right.SetEnabled(false);

    head.Add<CameraRotationController>();
    head.Add<TouchCameraRotation>();
    head.Add<KeyCameraRotation>();
    head.Add<GyroscopeCameraRotation>();
    // The order must match the fields of CameraRig. PinchAndZoom and XRManager are given this
    // struct, so the cameras must be made before them.
    CameraRig made{rig, offset, head, left, centre, right};
    head.Add<PinchAndZoom>(made);
    rig.Add<XRManager>(made);
    offset.Add<LockPosition>(head, offset);
    NodeObjects::rig = rig;
    return made;
}

} // namespace lumora
