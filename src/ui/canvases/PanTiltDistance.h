#pragma once

#include "engine/scene/Object.h"

namespace lumora {

/// Holds something at a pan, a tilt and a distance from its own object, as tours count them.
class PanTiltDistance : public Component {
public:
    /// An object with the two below it, one metre ahead.
    static PanTiltDistance& Create(std::string name, Object* parent = nullptr);

    /// What is to be placed goes below this.
    Object& Holder() const { return *objectHolder; }
    /// In the parent's frame, or in the world's.
    void SetPanTilt(float pan, float tilt, bool localRotation = true);
    /// What scales with its distance looks as large as it would one metre away.
    void SetDistance(float distance, bool scaleWithDistance = true, float scaleMultiplier = 1);
    void SetPanTiltDistance(float pan, float tilt, float distance, bool localRotation = true,
                            bool scaleWithDistance = true, float scaleMultiplier = 1);

private:
    Ref<Object> distanceScaler, objectHolder;
};

} // namespace lumora
