#pragma once

#include "engine/base/ByteReader.h"
#include "engine/scene/Object.h"

namespace lumora {

/// Where an object stands in its parent, as other devices see it: to the millimetre, and moved smoothly from one
/// message to the next.
class SharedPose {
public:
    explicit SharedPose(Object& part) : part(part), to{part.LocalPosition(), part.LocalRotation()}, from(to) {}

    void Write(ByteWriter& writer) const;
    void Read(ByteReader& reader);
    /// Moves the object that shows the pose. Call it each frame, with `Time::Real()`.
    void Follow(double now);

    static constexpr double interval = 1.0 / 20;

private:
    struct Pose {
        glm::vec3 position{0};
        glm::quat rotation{1, 0, 0, 0};
    };
    Ref<Object> part;
    Pose to, from;
    double arrived = 0;
    bool moving = false;
};

} // namespace lumora
