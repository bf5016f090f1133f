#pragma once

#include "engine/xr/openxr/OpenXrRuntime.h"

namespace lumora {

/// The joints of bare hands, and from them where they point and whether they pinch. Everything ends with the session.
class OpenXrHands {
public:
    /// Needs a runtime that tracks hands.
    OpenXrHands(const OpenXrRuntime& runtime, XrSession session);
    /// Call this after the head has been read.
    void Read(const OpenXr::Moment& moment, HeadsetState& state);

private:
    std::optional<HandState> ReadJoints(const OpenXr::Moment& moment, Side side) const;

    PFN_xrLocateHandJointsEXT locate;
    PerSide<XrHandTrackerEXT> trackers;
    PerSide<bool> pinching;
};

} // namespace lumora
