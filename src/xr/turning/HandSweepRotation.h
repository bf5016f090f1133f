#pragma once

#include "engine/base/Event.h"
#include "engine/scene/Object.h"
#include "engine/xr/HeadsetState.h"

namespace lumora {

/// Reports when an open hand, held upright like a blade, is swung inwards. The hand must swing back before the next
/// sweep counts.
class HandSweepRotation : public Component {
public:
    void Update() override;

    Event<> onLeftHandSweep, onRightHandSweep;

    /// The degrees of a swing inwards that make a sweep, and of the way back.
    float sweepAngleThreshold = 35, resetAngleThreshold = 25;
    double maxSweepTime = 0.6;
    /// The greatest angle between two parts of a finger that counts as straight, in degrees.
    float fingerMaxBendAngle = 20;
    /// How far the palm may face up or down: 0 is upright, 1 lies flat.
    float palmVerticalMaxDot = 0.45f;

private:
    enum class SweepPhase { Ready, Sweeping, NeedsReset };
    struct HandSweepState {
        SweepPhase phase = SweepPhase::Ready;
        float referenceYaw = 0;
        double sweepStartTime = 0;
    };
    void ProcessHand(Side side, const HandState* hand);
    bool IsOpen(const HandState& hand) const;

    PerSide<HandSweepState> states;
};

} // namespace lumora
