/*
 * Simulates hand tracking: a hand in the room is only a wrist and a gap between two fingertips,
 * and LocateHandJointsEXT works out all joints from them at each call. Joints builds a right hand
 * around its wrist; the caller mirrors it for the left and moves it into the space that was asked
 * for.
 */
#include "support/runtime/Runtime.h"

namespace lumora::runtime {
namespace {

struct HandTracker : Thing {
    XrSession session;
    int side;
};

/// The joints of a right hand, relative to its wrist. The fingers are relaxed; `gap` is the distance between the tips
/// of thumb and index finger.
std::vector<glm::vec3> Joints(float gap) {
    std::vector<glm::vec3> joints{{0, 0, -0.05f}, {0, 0, 0}};
    // Leaves four slots for the thumb, which is filled in last because its tip depends on the
    // index finger's.
    joints.resize(XR_HAND_JOINT_INDEX_METACARPAL_EXT);
    for (int finger = 0; finger < 4; finger++) {
        float aside = -0.028f + 0.02f * float(finger), length = std::array{0.95f, 1.0f, 0.95f, 0.8f}[finger];
        // Degrees per bone. The index finger bends more as the gap closes: 13 at a gap of 0.07, 34
        // at 0.
        float bend = finger == 0 ? 34 - 300 * gap : 12;
        joints.push_back({aside / 2, 0, -0.025f});
        joints.push_back({aside, 0, -0.06f - 0.03f * length});
        for (int bone = 0; bone < 3; bone++) {
            glm::vec3 along(0, 0, -std::array{0.043f, 0.026f, 0.02f}[bone] * length);
            // Bends add up along the finger: with 12 degrees, the bones point 12, 24 and 36
            // degrees down.
            joints.push_back(joints.back() + HeadsetRoom::Turned(aside * 250, -bend * float(bone + 1)) * along);
        }
    }
    // The direction (-0.6, 0, 0.8) has length 1, so the two tips are `gap` apart.
    glm::vec3 base(-0.022f, -0.008f, -0.022f),
        tip = joints[XR_HAND_JOINT_INDEX_TIP_EXT] + gap * glm::vec3(-0.6f, 0, 0.8f);
    glm::vec3 outward(-0.016f, 0, 0);
    std::ranges::copy(
        std::array{base, glm::mix(base, tip, 0.42f) + outward, glm::mix(base, tip, 0.75f) + 0.6f * outward, tip},
        joints.begin() + XR_HAND_JOINT_THUMB_METACARPAL_EXT);
    return joints;
}

XrResult CreateHandTrackerEXT(XrSession session, const XrHandTrackerCreateInfoEXT* info, XrHandTrackerEXT* handle) {
    Session::Living(session);
    Require(Typed(info, XR_TYPE_HAND_TRACKER_CREATE_INFO_EXT).handJointSet == XR_HAND_JOINT_SET_DEFAULT_EXT,
            XR_ERROR_VALIDATION_FAILURE, "there are no such joints");
    HandTracker& tracker = Make<HandTracker>(handle, session);
    tracker.session = session;
    tracker.side = info->hand == XR_HAND_RIGHT_EXT;
    return XR_SUCCESS;
}

XrResult LocateHandJointsEXT(XrHandTrackerEXT handle, const XrHandJointsLocateInfoEXT* info,
                             XrHandJointLocationsEXT* out) {
    HandTracker& tracker = Get<HandTracker>(handle);
    Session::Living(tracker.session);
    RequireTime(Typed(info, XR_TYPE_HAND_JOINTS_LOCATE_INFO_EXT).time);
    Require(Typed(out, XR_TYPE_HAND_JOINT_LOCATIONS_EXT).jointCount == XR_HAND_JOINT_COUNT_EXT,
            XR_ERROR_VALIDATION_FAILURE, "there is no room for all joints");
    HeadsetRoom::Hand hand = Room().hands[tracker.side];
    out->isActive = hand.seen && Room().focused;
    // From the room into the base space: with the base at height 1 and not turned, a wrist at
    // height 1.2 ends up at 0.2.
    Place wrist = Get<Space>(info->baseSpace).InRoom().value().Inverse() * hand.wrist;
    XrSpaceLocationFlags flags = XR_SPACE_LOCATION_ORIENTATION_VALID_BIT | XR_SPACE_LOCATION_POSITION_VALID_BIT;
    for (int index = 0; glm::vec3 joint : Joints(hand.gap)) {
        joint.x *= tracker.side ? 1 : -1;
        // Without a turn of its own, each joint takes the wrist's. Poses are written even for an
        // inactive hand, but with flags of 0.
        out->jointLocations[index++] = {out->isActive ? flags : 0, ToPose(wrist * Place{joint}), 0.01f};
    }
    return XR_SUCCESS;
}

[[maybe_unused]] const bool handFunctions[] = {OFFER(CreateHandTrackerEXT, "XR_EXT_hand_tracking"),
                                               OFFER(LocateHandJointsEXT, "XR_EXT_hand_tracking")};

} // namespace
} // namespace lumora::runtime
