/*
 * Keeps the space in which everything is located, and replaces it when a recentring is due. A
 * request only stores a time; At carries it out before it returns the room, so a new room appears
 * there and nowhere else.
 */
#include "engine/xr/openxr/OpenXrRoom.h"

#include <algorithm>

namespace lumora {

OpenXrRoom::OpenXrRoom(XrSession session)
    : session(session), head(Make(XR_REFERENCE_SPACE_TYPE_VIEW)), local(Make(XR_REFERENCE_SPACE_TYPE_LOCAL)),
      stage(nullptr, xrDestroySpace), room(Make(XR_REFERENCE_SPACE_TYPE_LOCAL)) {
    auto offered = OpenXr::List<XrReferenceSpaceType>(
        "list the spaces", [=](auto... list) { return xrEnumerateReferenceSpaces(session, list...); });
    if (std::ranges::count(offered, XR_REFERENCE_SPACE_TYPE_STAGE)) stage = Make(XR_REFERENCE_SPACE_TYPE_STAGE);
}

OpenXrRoom::Space OpenXrRoom::Make(XrReferenceSpaceType type, const Pose& pose) const {
    XrReferenceSpaceCreateInfo info{XR_TYPE_REFERENCE_SPACE_CREATE_INFO, nullptr, type, OpenXr::FromPose(pose)};
    XrSpace made;
    OpenXr::Check(xrCreateReferenceSpace(session, &info, &made), "make a space");
    return {made, xrDestroySpace};
}

OpenXr::Moment OpenXrRoom::At(XrTime time) {
    if (recentreFrom && time >= *recentreFrom) CentreOnHead(time);
    return {room.get(), time};
}

void OpenXrRoom::CentreOnHead(XrTime time) {
    constexpr float usualEyeHeight = 1.6f;
    OpenXr::Moment moment{local.get(), time};
    auto seen = moment.Locate(Head());
    // The request stays open while the head is not tracked, and the next call of At tries again.
    if (!seen) return;
    auto floor = stage ? moment.Locate(stage.get()) : std::nullopt;
    glm::vec3 middle = seen->position;
    middle.y = floor ? floor->position.y : middle.y - usualEyeHeight;
    // The line between the ears tells the direction, also for a viewer who lies on the back.
    glm::vec3 right = seen->rotation * glm::vec3(1, 0, 0);
    // Only the turn about the vertical is kept. With right = (0, 0, -1) the angle is atan2(1, 0),
    // 90 degrees: the viewer has turned left.
    room = Make(XR_REFERENCE_SPACE_TYPE_LOCAL, {middle, Euler(0, glm::degrees(std::atan2(-right.z, right.x)), 0)});
    recentreFrom.reset();
    centrings++;
}

} // namespace lumora
