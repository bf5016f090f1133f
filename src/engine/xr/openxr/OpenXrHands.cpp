/*
 * Turns the joints that the runtime tracks into the hands of a HeadsetState. The constructor makes
 * a tracker for each side; Read then fetches the joints through ReadJoints, which gives a complete
 * hand or none, and adds the pinch and the aim. The pinch of the last call is kept, because it
 * decides the distance that counts in the next one.
 */
#include "engine/xr/openxr/OpenXrHands.h"

namespace lumora {

// ReadJoints copies the joints by index, so Joint must keep the runtime's order.
static_assert(int(Joint::Count) == XR_HAND_JOINT_COUNT_EXT && int(Joint::IndexTip) == XR_HAND_JOINT_INDEX_TIP_EXT);

/// The direction from the shoulder through the knuckle: the fingers move when they pinch, and this line does not.
static Pose AimOfHand(const HandState& hand, Side side, const Pose& head) {
    // Metres from the head, turned only about the vertical, so that nodding or tilting the head
    // does not swing the shoulder.
    glm::vec3 fromHead(side == Side::Left ? -0.15f : 0.15f, -0.15f, -0.1f);
    glm::vec3 shoulder = head.position + Euler(0, EulerAngles(head.rotation).y, 0) * fromHead;
    glm::vec3 knuckle = hand[Joint::IndexProximal]->position, way = Normalised(knuckle - shoulder);
    constexpr float beforeKnuckle = 0.06f;
    return {knuckle + way * beforeKnuckle, LookRotation(way)};
}

OpenXrHands::OpenXrHands(const OpenXrRuntime& runtime, XrSession session)
    : locate(runtime.Find<PFN_xrLocateHandJointsEXT>("xrLocateHandJointsEXT")) {
    auto create = runtime.Find<PFN_xrCreateHandTrackerEXT>("xrCreateHandTrackerEXT");
    for (Side side : bothSides) {
        XrHandTrackerCreateInfoEXT info{XR_TYPE_HAND_TRACKER_CREATE_INFO_EXT, nullptr,
                                        side == Side::Left ? XR_HAND_LEFT_EXT : XR_HAND_RIGHT_EXT,
                                        XR_HAND_JOINT_SET_DEFAULT_EXT};
        OpenXr::Check(create(session, &info, &trackers[side]), "follow a hand");
    }
}

void OpenXrHands::Read(const OpenXr::Moment& moment, HeadsetState& state) {
    // The distance between the fingertips in metres, at which a pinch begins and at which it ends.
    constexpr float meet = 0.02f, part = 0.035f;
    for (Side side : bothSides) {
        auto& hand = state.hands[side] = ReadJoints(moment, side);
        // Two limits keep the pinch from flickering: at 0.03 m a pinch that has begun goes on, but
        // none begins. A lost hand ends it, and must then come below 0.02 m again.
        pinching[side] = hand && glm::distance((*hand)[Joint::ThumbTip]->position, (*hand)[Joint::IndexTip]->position) <
                                     (pinching[side] ? part : meet);
        if (!hand) continue;
        hand->pinching = pinching[side];
        if (state.head) hand->aim = AimOfHand(*hand, side, *state.head);
    }
}

/// The hand with all its joints; none when a joint is missing.
std::optional<HandState> OpenXrHands::ReadJoints(const OpenXr::Moment& moment, Side side) const {
    std::array<XrHandJointLocationEXT, XR_HAND_JOINT_COUNT_EXT> joints{};
    XrHandJointsLocateInfoEXT where{XR_TYPE_HAND_JOINTS_LOCATE_INFO_EXT, nullptr, moment.room, moment.time};
    XrHandJointLocationsEXT found{XR_TYPE_HAND_JOINT_LOCATIONS_EXT, nullptr, false, joints.size(), joints.data()};
    OpenXr::Check(locate(trackers[side], &where, &found), "locate a hand");
    if (!found.isActive) return {};
    HandState hand;
    for (size_t i = 0; i < joints.size(); i++) {
        // Read and AimOfHand use joints without asking whether they are there, so one without a
        // position discards the whole hand.
        if (!(joints[i].locationFlags & XR_SPACE_LOCATION_POSITION_VALID_BIT)) return {};
        hand.joints[i] = OpenXr::ToPose(joints[i].pose);
    }
    return hand;
}

} // namespace lumora
