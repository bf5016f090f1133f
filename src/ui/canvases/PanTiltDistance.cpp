#include "ui/canvases/PanTiltDistance.h"

namespace lumora {

PanTiltDistance& PanTiltDistance::Create(std::string name, Object* parent) {
    Object& object = Object::Create(std::move(name), parent);
    auto& placer = object.Add<PanTiltDistance>();
    placer.distanceScaler = Object::Create("DistanceScaler", object);
    placer.objectHolder = Object::Create("ObjectHolder", *placer.distanceScaler);
    placer.SetDistance(1);
    return placer;
}

void PanTiltDistance::SetPanTilt(float pan, float tilt, bool localRotation) {
    glm::quat rotation = Euler(-tilt, -pan, 0);
    localRotation ? GetObject().SetLocalRotation(rotation) : GetObject().SetRotation(rotation);
}

void PanTiltDistance::SetDistance(float distance, bool scaleWithDistance, float scaleMultiplier) {
    distanceScaler->SetLocalScale(scaleWithDistance ? distance : 1);
    objectHolder->SetLocalPosition({0, 0, scaleWithDistance ? 1 : distance});
    objectHolder->SetLocalScale(scaleMultiplier);
}

void PanTiltDistance::SetPanTiltDistance(float pan, float tilt, float distance, bool localRotation,
                                         bool scaleWithDistance, float scaleMultiplier) {
    SetPanTilt(pan, tilt, localRotation);
    SetDistance(distance, scaleWithDistance, scaleMultiplier);
}

} // namespace lumora
