#pragma once

#include "engine/graphics/Camera.h"
#include "engine/xr/Headset.h"

namespace lumora {

/// The viewer's body and eyes. The rig stands at the viewer's place in the world and turns to where a node begins; the
/// head below it looks around, by a headset or by mouse, fingers and keys. A flat view looks through the centre camera,
/// a headset through the other two; while it has screens of its own, the centre one is the window's mirror.
struct CameraRig {
    Ref<Object> rig, offset, head;
    Ref<Camera> left, centre, right;

    /// Sets the vertical angle of all three cameras, in degrees.
    void SetFieldOfView(float degrees) const;

    /// The view that the window shows.
    enum class View { Flat, LeftEye, BothEyes, Mirror };
    void Show(View view) const;
    /// Call this in each frame of the mirror. Without pictures the eyes rest, and the centre camera draws its own view.
    void DrawInto(const EyePictures& pictures) const;
    Camera& Eye(Side side) const { return side == Side::Left ? *left : *right; }
};

/// Makes the rig at the tour's place, with everything that moves it, and stores it in `NodeObjects::rig`. Pointers and
/// headset (or its absence) must exist before.
CameraRig BuildCameraRig();

} // namespace lumora
