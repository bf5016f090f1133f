#pragma once

#include "engine/scene/Object.h"

namespace lumora {

/// Holds an object at a pan, a tilt and a distance from its own object, as tours count them.
class PanTiltDistance : public Component {
public:
    /// Makes an object with the two helper objects below it, at a distance of one metre.
    static PanTiltDistance& Create(std::string name, Object* parent = nullptr);

    /// The parent for the object that is to be placed.
    Object& Holder() const { return *objectHolder; }
    /// The angles are in the parent's frame, or in the world's.
    void SetPanTilt(float pan, float tilt, bool localRotation = true);
    /// An object that scales with its distance looks as large as it would one metre away.
    void SetDistance(float distance, bool scaleWithDistance = true, float scaleMultiplier = 1);
    void SetPanTiltDistance(float pan, float tilt, float distance, bool localRotation = true,
                            bool scaleWithDistance = true, float scaleMultiplier = 1);

private:
    Ref<Object> distanceScaler, objectHolder;
};

} // namespace lumora
