#pragma once

#include "engine/xr/openxr/OpenXr.h"

namespace lumora {

/// The space to which all poses refer: its origin is on the floor below where the viewer was centred, and it faces as
/// the viewer did.
class OpenXrRoom {
public:
    explicit OpenXrRoom(XrSession session);

    /// Recentres as soon as the head is tracked, but not before this time.
    void Recentre(XrTime from = 0) { recentreFrom = from; }
    /// The room at this time, to locate things in.
    OpenXr::Moment At(XrTime time);
    XrSpace Head() const { return head.get(); }
    int Centrings() const { return centrings; }

private:
    using Space = OpenXr::Owned<XrSpace>;
    Space Make(XrReferenceSpaceType type, const Pose& pose = {}) const;
    void CentreOnHead(XrTime time);

    XrSession session;
    /// `local` moves when the user recentres by the headset's own means; `stage`, if there is one, knows the floor.
    Space head, local, stage, room;
    std::optional<XrTime> recentreFrom = 0;
    int centrings = 0;
};

} // namespace lumora
