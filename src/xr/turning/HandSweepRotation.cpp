/*
 * Watches each tracked hand for a quick swing inwards and fires that hand's event once for each
 * swing. While hands are the input, the heading of the line from wrist to middle fingertip is
 * compared with a reference heading kept for each hand. The phase goes from Ready to Sweeping to
 * NeedsReset and back.
 */
#include "xr/turning/HandSweepRotation.h"

#include "engine/base/Clock.h"
#include "engine/xr/Headset.h"
#include "xr/pointing/ControllerHandler.h"

#include <array>
#include <cmath>

namespace lumora {

void HandSweepRotation::Update() {
    if (ControllerHandler::Modality() != InputModality::Hands) return;
    auto& hands = Headset::Get().State().hands;
    for (Side side : bothSides) ProcessHand(side, hands[side] ? &*hands[side] : nullptr);
}

void HandSweepRotation::ProcessHand(Side side, const HandState* hand) {
    HandSweepState& state = states[side];
    if (!hand) {
        state.phase = SweepPhase::Ready;
        return;
    }
    auto &wrist = (*hand)[Joint::Wrist], &tip = (*hand)[Joint::MiddleTip], &palm = (*hand)[Joint::Palm];
    if (!wrist || !tip) return;
    glm::vec3 fingers = Normalised(tip->position - wrist->position);
    if (fingers.x * fingers.x + fingers.z * fingers.z < 0.001f) return; // straight up or down: no heading
    float yaw = glm::degrees(std::atan2(fingers.x, fingers.z));
    // Inwards is positive for both hands. From a reference of 10, the left hand at 50 and the
    // right hand at -30 both give 40, which passes the default threshold of 35.
    float inwards = WrapSigned(yaw - state.referenceYaw) * (side == Side::Left ? 1.0f : -1.0f);
    auto startFromHere = [&] { state = {SweepPhase::Sweeping, yaw, Time::Now()}; };

    if (state.phase == SweepPhase::NeedsReset) {
        // The reference is now the heading at which the sweep fired, so the way back is measured
        // from there, however far the hand swung on.
        if (inwards <= -resetAngleThreshold) state.phase = SweepPhase::Ready;
        return;
    }
    if (!palm) return;
    bool upright = std::abs((palm->rotation * glm::vec3(0, -1, 0)).y) <= palmVerticalMaxDot;
    if (!upright || !IsOpen(*hand)) {
        state.phase = SweepPhase::Ready;
    } else if (state.phase == SweepPhase::Ready || Time::Now() - state.sweepStartTime > maxSweepTime || inwards < -10) {
        // A hand that is too slow or drifts outwards starts again from its present heading, so
        // slow turning does not add up to a sweep.
        startFromHere();
    } else if (inwards >= sweepAngleThreshold) {
        state = {SweepPhase::NeedsReset, yaw};
        (side == Side::Left ? onLeftHandSweep : onRightHandSweep)();
    }
}

/// Whether the four fingers are straight. The thumb does not matter.
bool HandSweepRotation::IsOpen(const HandState& hand) const {
    constexpr int jointsOfFinger = 5;
    float straight = std::cos(glm::radians(fingerMaxBendAngle));
    for (Joint finger :
         {Joint::IndexMetacarpal, Joint::MiddleMetacarpal, Joint::RingMetacarpal, Joint::LittleMetacarpal})
        for (int i = int(finger); i + 2 < int(finger) + jointsOfFinger; i++) {
            // Five joints in a row give three bends to check; a joint that is not tracked makes
            // the hand count as not open.
            auto &a = hand[Joint(i)], &b = hand[Joint(i + 1)], &c = hand[Joint(i + 2)];
            if (!a || !b || !c) return false;
            if (glm::dot(Normalised(b->position - a->position), Normalised(c->position - b->position)) < straight)
                return false;
        }
    return true;
}

} // namespace lumora
