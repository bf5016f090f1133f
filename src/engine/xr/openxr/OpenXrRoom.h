#pragma once

#include "engine/xr/openxr/OpenXr.h"

namespace lumora {

/// The space that all poses are told in: on the floor below where the viewer was centred, and facing as he did.
class OpenXrRoom {
public:
    explicit OpenXrRoom(XrSession session);

    /// As soon as the head is tracked, and not before this time.
    void Recentre(XrTime from = 0) { recentreFrom = from; }
    /// What can be located in it at this time.
    OpenXr::Moment At(XrTime time);
    XrSpace Head() const { return head.get(); }

private:
    using Space = OpenXr::Owned<XrSpace>;
    Space Make(XrReferenceSpaceType type, const Pose& pose = {}) const;
    void CentreOnHead(XrTime time);

    XrSession session;
    /// The local one moves when the user recentres by the headset's own means; the stage, if any, knows the floor.
    Space head, local, stage, room;
    std::optional<XrTime> recentreFrom = 0;
};

} // namespace lumora
