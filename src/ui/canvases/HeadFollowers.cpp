#include "ui/canvases/HeadFollowers.h"

#include "engine/graphics/Camera.h"

namespace lumora {

void AlignCanvasHud::LateUpdate() {
    const Object* head = followTracking.Get();
    if (!head && Camera::Main()) head = &Camera::Main()->GetObject();
    if (!head) return;
    GetObject().SetRotation(head->Rotation());
    GetObject().SetPosition(head->Position() + head->Rotation() * glm::vec3(0, 0, 1));
}

void FollowInterval::Start() {
    auto& follower = GetObject().Add<FollowWithInterval>();
    follower.freezeTimeout = freezeTimeout;
    follower.Init(GetObject(), {panFollowMode, tiltFollowMode, panOffset, tiltOffset, freezeWhenGazed, allowRotation});
}

void PanTiltDistance::Update() {
    if (autoUpdate) Place();
}

void PanTiltDistance::Place() {
    Object& object = GetObject();
    object.SetLocalRotation(Euler(-tilt, -pan, 0));
    object.SetLocalPosition(object.LocalRotation() * glm::vec3(0, 0, distance));
    object.SetLocalScale(scaleMultiplier * (scaleWithDistance ? distance : 1));
}

} // namespace lumora
