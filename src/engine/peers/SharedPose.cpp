/*
 * Packs an object's local place and turn into whole numbers, and plays a received pose back as a
 * glide. Write and Read must keep the same order: three signed thousandths, then four 16-bit parts
 * of the turn. Read moves nothing itself: it only sets start and target, and Follow then moves the
 * object between them.
 */
#include "engine/peers/SharedPose.h"

#include "engine/base/Clock.h"

#include <algorithm>
#include <cmath>

namespace lumora {

namespace {

constexpr float farthest = 1e6f, turnSteps = 32767;

float Limited(float value, float limit) { return std::isfinite(value) ? std::clamp(value, -limit, limit) : 0; }

} // namespace

void SharedPose::Write(ByteWriter& writer) const {
    glm::vec3 position = part ? part->LocalPosition() : glm::vec3(0);
    glm::quat rotation = part ? part->LocalRotation() : glm::quat(1, 0, 0, 0);
    for (int i = 0; i < 3; i++) writer.Signed(std::lround(Limited(position[i], farthest) * 1000));
    for (int i = 0; i < 4; i++) writer.U16(uint16_t(std::lround(Limited(rotation[i], 1) * turnSteps)));
}

void SharedPose::Read(ByteReader& reader) {
    Pose next;
    for (int i = 0; i < 3; i++) next.position[i] = Limited(float(reader.Signed()) / 1000, farthest);
    for (int i = 0; i < 4; i++) next.rotation[i] = float(int16_t(reader.U16())) / turnSteps;
    float length = glm::length(next.rotation);
    // All seven values are read before this check, so the reader stands behind the pose even when
    // there is no object left to move.
    if (reader.Failed() || length < 0.5f || !part) return;
    next.rotation /= length;
    from = {part->LocalPosition(), part->LocalRotation()};
    to = next;
    arrived = Time::Real();
    moving = true;
}

void SharedPose::Follow(double now) {
    if (!moving || !part) return;
    auto passed = float(std::clamp((now - arrived) / interval, 0.0, 1.0));
    part->SetLocalPosition(glm::mix(from.position, to.position, passed));
    part->SetLocalRotation(glm::slerp(from.rotation, to.rotation, passed));
    moving = passed < 1;
}

} // namespace lumora
