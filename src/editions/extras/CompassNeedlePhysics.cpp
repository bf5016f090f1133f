/*
 * Swings a needle with two damped pulls, one for yaw and one for pitch, on top of the rotation it
 * had at the start. Update cuts the frame into short steps, advances both angles in each, and
 * writes the rotation once at the end. AddDisturbance changes only the velocities, so a knock
 * shows from the following steps on.
 */
#include "editions/extras/CompassNeedlePhysics.h"

#include "LUMO-Tools/TextSpans.h"
#include "engine/base/Clock.h"
#include "engine/base/Log.h"
#include "engine/scene/MethodTable.h"

#include <glm/gtc/noise.hpp>

namespace lumora {

/// Takes "(yaw, pitch)".
[[maybe_unused]] static const bool needleCanBePushed = MethodTable::AddRepeatable<CompassNeedlePhysics>(
    "AddDisturbance", [](CompassNeedlePhysics& needle, std::string_view text) {
        glm::vec2 impulse = ParseVector2(text);
        needle.AddDisturbance(impulse.x, impulse.y);
    });

/// Some settings of editions are too strong for these time steps. This limit keeps the needle from flying off.
static float Bounded(float velocity) {
    constexpr float fastest = 3600;
    // A NaN would pass through the clamp and then stay in the angle for good, so the needle goes
    // on from zero instead.
    return std::isfinite(velocity) ? std::clamp(velocity, -fastest, fastest) : 0;
}

void CompassNeedlePhysics::AddDisturbance(float yawImpulse, float pitchImpulse) {
    yawVelocity += yawImpulse;
    pitchVelocity += pitchImpulse;
}

void CompassNeedlePhysics::Update() {
    DebugLogTick();
    // A long frame is split into steps of at most this many seconds, or the needle would be thrown about.
    constexpr float longestStep = 0.02f;
    // A frame of 0.05 seconds becomes steps of 0.02, 0.02 and 0.01. Time beyond half a second is
    // dropped, which bounds the work after a long pause.
    for (auto left = float(std::min(Time::Delta(), 0.5)); left > 0; left -= longestStep) {
        UpdateYaw(std::min(left, longestStep));
        UpdatePitch(std::min(left, longestStep));
    }
    GetObject().SetLocalRotation(Euler(currentPitch, currentYaw, 0) * baseRotation);
}

std::optional<glm::vec3> CompassNeedlePhysics::NorthInParent() const {
    const Object* compass = GetObject().Parent();
    if (!northReference || !compass) return {};
    glm::vec3 north = glm::inverse(compass->Rotation()) * northReference->Forward();
    north.y = 0;
    // The limit applies to the squared length, so north is given up within about 0.6 degrees of
    // the vertical.
    return glm::dot(north, north) < 0.0001f ? std::nullopt : std::optional(glm::normalize(north));
}

void CompassNeedlePhysics::DebugLogTick() {
    auto north = NorthInParent();
    if (!debugLog || !north || Time::Now() < nextLog) return;
    nextLog = Time::Now() + debugLogInterval;
    Log::Info("[CompassNeedlePhysics UpdateYaw] northRef.fwd(world)={} northLocal(parent)={} targetYaw={:.1f} "
              "currentYaw={:.1f} tipDir(parent)={}",
              LoggedVector(northReference->Forward()), LoggedVector(*north),
              glm::degrees(std::atan2(north->x, north->z)) + tipYawOffset, currentYaw,
              LoggedVector(Euler(0, currentYaw, 0) * baseRotation * glm::vec3(0, 0, 1)));
}

void CompassNeedlePhysics::UpdateYaw(float seconds) {
    auto north = NorthInParent();
    if (!north) return;
    float noise = magneticNoise * glm::perlin(glm::vec2(float(Time::Now()) * noiseSpeed, 0));
    float target = glm::degrees(std::atan2(north->x, north->z)) + tipYawOffset + noise;
    // The sine makes the needle take the short way without wrapping the difference. From -170 to a
    // target of 170 the difference is 340, whose sine is negative, so it turns back through 180.
    float torque = magneticStrength * glm::degrees(std::sin(glm::radians(target - currentYaw)));
    // The new velocity is used for the angle at once; this order keeps a spring steadier than
    // moving by the old one.
    yawVelocity = Bounded(yawVelocity + (torque - yawDamping * yawVelocity) / yawInertia * seconds);
    currentYaw = WrapSigned(currentYaw + yawVelocity * seconds);
}

void CompassNeedlePhysics::UpdatePitch(float seconds) {
    const Object* compass = GetObject().Parent();
    if (!compass) return;
    // A negative setting counts as zero, because a clamp needs its lower bound not to exceed the
    // upper.
    float most = std::max(maxPitchAngle, 0.f);
    // With the default settings, a front that dips by 30 degrees has y = -0.5, which asks for 12.5
    // degrees and is held at 12.
    float target = std::clamp(-compass->Forward().y * pitchSensitivity, -most, most);
    float force = pitchSpringStrength * (target - currentPitch) - pitchDamping * pitchVelocity;
    pitchVelocity = Bounded(pitchVelocity + force / pitchInertia * seconds);
    currentPitch += pitchVelocity * seconds;
    if (std::abs(currentPitch) <= most) return;
    // The angle goes back to the limit, and a velocity that still points outwards is reversed and
    // weakened: 50 degrees a second becomes -15.
    currentPitch = std::copysign(most, currentPitch);
    // The needle bounces off the glass.
    if (pitchVelocity * currentPitch > 0) pitchVelocity *= -0.3f;
}

std::string LoggedVector(glm::vec3 vector) {
    return fmt::format("({:.2f}, {:.2f}, {:.2f})", vector.x, vector.y, vector.z);
}

} // namespace lumora
