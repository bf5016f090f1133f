/*
 * Moves an object along a track by letting it chase an aim that runs ahead on the route, which
 * rounds off the corners. StartFollowing sets the circuit, without which Update does nothing. Each
 * Update looks for a moved track, then passes waypoints, adapts the speed and takes one step, in
 * this order because the waypoint selects the speed. While driving, progressDistance belongs to
 * the aim and not to the vehicle. DrivenWay repeats the same chase with fixed steps to find the
 * path in advance.
 */
#include "editions/extras/BetterWaypointFollower.h"

#include "editions/extras/Snake.h"
#include "engine/base/Clock.h"
#include "engine/base/Log.h"
#include "scripts/VRScript.h"

namespace lumora {

namespace {

/// The vehicle aims at a point this many metres ahead. On a short track it is less, because it would cut off half of
/// the track.
float AimDistance(const WaypointCircuit& track) { return std::min(10.f, track.Length() / 100); }

/// Moves the aim on, by at least one step, until it is far enough away. Gives up after one round.
float MoveAim(const WaypointCircuit& track, glm::vec3 from, float progress, float step, float farEnough) {
    // Bounds the work when steps are tiny: with steps of 0.01 metres the aim moves at most 50
    // metres in one call.
    constexpr int mostSteps = 5000;
    for (int steps = 0; steps < mostSteps && float(steps) * step <= track.Length(); steps++) {
        progress += step;
        if (glm::distance(track.GetRoutePosition(progress), from) >= farEnough) break;
    }
    return progress;
}

void LookAt(Object& object, glm::vec3 point) {
    glm::vec3 way = Normalised(point - object.Position());
    // A point at the object's own place gives no direction, so the rotation stays.
    if (way != glm::vec3(0)) object.SetRotation(LookRotation(way));
}

} // namespace

bool BetterWaypointFollower::StartFollowing(WaypointCircuit& track, float startDistance) {
    track.ResetCircuit();
    if (!track.Usable()) {
        Log::Error("[BetterWaypointFollower] The track {} has no length", track.GetObject().Name());
        return false;
    }
    Log::Info("[Train BetterWaypointFollower StartFollowing] Starting train on track: {} at distance: {}",
              track.GetObject().Name(), startDistance);
    circuit = track;
    isPaused = false;
    ResetWaypointCircuit(startDistance);
    return true;
}

void BetterWaypointFollower::ResetWaypointCircuit(float startDistance) {
    circuit->ResetCircuit();
    // A track that has become unusable is dropped here, which is why Update tests the circuit
    // again after CheckCircuitMovement.
    if (!circuit->Usable()) return circuit = {}, void();
    progressDistance = circuit->Wrap(startDistance);
    // The pose against which CheckCircuitMovement compares from now on.
    circuitPosition = circuit->GetObject().Position();
    circuitRotation = circuit->GetObject().Rotation();
    GetObject().SetPosition(circuit->GetRoutePosition(progressDistance));
    LookAt(GetObject(), circuit->GetRoutePosition(progressDistance + driving.lookAheadDistance));
    if (auto* cars = Get<Snake>()) cars->ResetSnake(*circuit, progressDistance);
    currentSpeed = driving.varyingSpeed ? driving.initialSpeed : driving.routeSpeed;
}

void BetterWaypointFollower::CheckCircuitMovement() {
    const Object& track = circuit->GetObject();
    glm::vec3 moved = track.Position() - circuitPosition;
    // The limits are 0.00001 metres and about 0.16 degrees, which ignore rounding errors. The
    // absolute value is needed because a quaternion and its negative mean the same rotation.
    if (glm::dot(moved, moved) < 1e-10f && std::abs(glm::dot(track.Rotation(), circuitRotation)) > 0.999999f) return;
    Log::Info("[Train BetterWaypointFollower CheckCircuitMovement] Position/rotation reset to start waypoint");
    // Update stores this distance after each step, so the vehicle goes on from there on the moved
    // track.
    ResetWaypointCircuit(circuit->lastPositionDistance);
}

void BetterWaypointFollower::Update() {
    if (!circuit || isPaused) return;
    CheckCircuitMovement();
    auto seconds = float(Time::Delta());
    if (!circuit || seconds <= 0) return;
    // MoveAim may run past the end of the track, but PassWaypoint searches within one round.
    progressDistance = circuit->Wrap(progressDistance);
    PassWaypoint();
    ChangeSpeed();
    // Written as a negation so that a speed that is not a number also stops here.
    if (!(currentSpeed > 0)) return;

    // The vehicle never passes its aim, so that it stays on the track however fast it is.
    float step = std::min(currentSpeed * seconds, circuit->Length());
    glm::vec3 place = GetObject().Position();
    // The aim is at least one step away, so the vehicle can use its whole step. On a track of 200
    // metres it is 2 metres ahead; at 1.2 m/s and 50 frames a second the vehicle moves 0.024
    // metres and the aim is searched in steps of 0.0192.
    progressDistance = MoveAim(*circuit, place, progressDistance, step * 0.8f, std::max(AimDistance(*circuit), step));
    glm::vec3 way = circuit->GetRoutePosition(progressDistance) - place;
    GetObject().SetPosition(place + Normalised(way) * std::min(step, glm::length(way)));
    circuit->lastPosition = GetObject().Position();
    circuit->lastPositionDistance = progressDistance;
    LookAt(GetObject(), circuit->GetRoutePosition(progressDistance + driving.lookAheadDistance));
}

void BetterWaypointFollower::PassWaypoint() {
    const std::vector<float>& ends = circuit->Distances();
    auto next = size_t(std::ranges::upper_bound(ends, progressDistance) - ends.begin());
    // With ends at 0, 10, 25 and 40, a progress of 12 gives next = 2 and waypoint 1. The clamp
    // keeps a progress of 40 in the last section, waypoint 2.
    size_t waypoint = std::clamp<size_t>(next, 1, ends.size() - 1) - 1;
    // The exchange comes first so that lastWaypoint is updated even without a script: ChangeSpeed
    // picks its factor by it.
    if (std::exchange(lastWaypoint, waypoint) == waypoint || waypoint >= driving.waypointScripts.size()) return;
    const std::string& script = driving.waypointScripts[waypoint];
    if (script.empty()) return;
    float delay = waypoint < driving.waypointDelays.size() ? driving.waypointDelays[waypoint] : 0;
    After(delay, [script] { VRScript::ExecuteCommands(nullptr, script, 0, "edition"); });
}

void BetterWaypointFollower::ChangeSpeed() {
    if (!driving.varyingSpeed) return currentSpeed = driving.routeSpeed, void();
    const std::vector<float>& factors = driving.waypointSpeedFactors;
    float factor = lastWaypoint < factors.size() ? factors[lastWaypoint] : 1;
    // Computed in centimetres, because 1 to the power of anything is 1: a speed of 1 m/s would never change.
    auto power = [this](float exponent) { return std::pow(driving.routeSpeed * 100, exponent) / 100; };
    // For a routeSpeed of 1.2, factor 1 gives 1.2 - 0.0099 = 1.1901 m/s and factor 0 gives 0.01 -
    // 0.0099 = 0.0001 m/s, practically a halt.
    float target = power(factor) - 0.0099f;
    float rate = power(driving.rateOfChange), missing = target - currentSpeed;
    // Close to the target the speed jumps to it; with a rate of 1.2 that is within 0.024 m/s.
    // Further away the change is capped by what is missing, so a long frame cannot overshoot.
    if (std::abs(missing) > rate / 50)
        currentSpeed += std::copysign(std::min(rate * float(Time::Delta()), std::abs(missing)), missing);
    else
        currentSpeed = target;
}

std::vector<glm::vec3> BetterWaypointFollower::DrivenWay(const WaypointCircuit& track) {
    // Steps are 0.3 metres long where the limits allow it: 30 metres give 100 steps, 6 metres give
    // 64 shorter ones and 600 metres give 1500 of 0.4 metres.
    int steps = int(std::clamp(track.Length() / 0.3f, 64.f, 1500.f));
    float step = track.Length() / float(steps), progress = 0;
    glm::vec3 place = track.GetRoutePosition(0);
    std::vector<glm::vec3> way;
    // The first round only settles into the curve, because it starts on a corner. The second one is recorded.
    for (int round = 0; round < 2; round++)
        for (float end = track.Length() * float(round + 1); progress < end;) {
            progress = MoveAim(track, place, progress, step / 8, AimDistance(track));
            glm::vec3 last = place;
            place += Normalised(track.GetRoutePosition(progress) - place) * step;
            if (round && place != last) way.push_back(place);
            // The aim may advance by only an eighth of a step each time, so the number of points
            // needs its own limit.
            if (way.size() > size_t(2 * steps)) return way;
        }
    return way;
}

} // namespace lumora
