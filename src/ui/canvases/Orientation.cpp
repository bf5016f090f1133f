#include "ui/canvases/Orientation.h"

#include "engine/base/Clock.h"
#include "engine/ui/Canvas.h"

namespace lumora {

namespace {

const Object* OrMainCamera(const Ref<Object>& object) {
    if (object) return object.Get();
    return Camera::Main() ? &Camera::Main()->GetObject() : nullptr;
}

bool IsOnWorldCanvas(const Object& object) {
    auto* canvas = object.GetAbove<Canvas>(true);
    return canvas && canvas->Outermost().GetKind() == Canvas::Kind::World;
}

} // namespace

void MatchRotation::Start() {
    if (useStartOffset) rotationOffset = EulerAngles(GetObject().Rotation());
}

void MatchRotation::LateUpdate() {
    Object& object = GetObject();
    const Object* model = OrMainCamera(matchTransform);
    if (!model || IsOnWorldCanvas(object)) return;
    if (matchPosition) object.SetPosition(model->Position());
    if (!matchRotation) return;
    glm::quat target = Euler(EulerAngles(model->Rotation()) * glm::vec3(1, 1, 0) + rotationOffset);
    float share = useLerp ? std::min(float(Time::Delta()) * lerpSpeed, 1.0f) : 1;
    object.SetRotation(glm::slerp(object.Rotation(), target, share));
}

void MatchRotationAxis::Update() {
    glm::vec3 angles = EulerAngles(GetObject().Rotation());
    const Object* models[] = {objectForXAxis.Get(), objectForYAxis.Get(), objectForZAxis.Get()};
    for (int axis = 0; axis < 3; axis++)
        if (models[axis]) angles[axis] = EulerAngles(models[axis]->Rotation())[axis];
    GetObject().SetRotation(Euler(angles));
}

void LookAtCameraUp::LateUpdate() {
    if (!lookOnlyOnCreate) Turn();
}

void LookAtCameraUp::Turn() {
    const Object* camera = OrMainCamera(targetCamera);
    if (!camera) return;
    glm::vec3 towards = camera->Position() - GetObject().Position();
    if (!mouseLook) towards.y = 0;
    if (Normalised(towards) == glm::vec3(0)) return;
    GetObject().SetRotation(LookRotation(towards) * Euler(mouseLook ? addAngles : glm::vec3(0)));
}

void KeepItemHorizontal::Update() {
    glm::vec3 away = Normalised(GetObject().Position());
    if (away != glm::vec3(0)) GetObject().SetRotation(LookRotation(away));
}

void RotationAnimation::Update() {
    glm::vec3 turn{0};
    turn[int(rotationAxis)] = (clockWise ? -speed : speed) * float(Time::Delta());
    GetObject().SetLocalRotation(glm::normalize(GetObject().LocalRotation() * Euler(turn)));
}

} // namespace lumora
