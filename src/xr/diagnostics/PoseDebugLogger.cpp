/*
 * Writes a block of log lines at a fixed interval, so that the poses from the headset can be
 * compared with where the scene objects stand. Update writes the head first, then for each side
 * the reported grip and aim, the controller's object and its parent. Objects that are not set are
 * left out.
 */
#include "xr/diagnostics/PoseDebugLogger.h"

#include "engine/base/Clock.h"
#include "engine/base/Log.h"
#include "engine/xr/Headset.h"

namespace lumora {

static std::string PlaceText(glm::vec3 place) {
    return fmt::format("({:.3f}, {:.3f}, {:.3f})", place.x, place.y, place.z);
}

static std::string AnglesText(const glm::quat& rotation) {
    glm::vec3 angles = EulerAngles(rotation);
    return fmt::format("({:.1f}, {:.1f}, {:.1f})", angles.x, angles.y, angles.z);
}

static void LogPlaceOf(char hand, std::string_view what, const Object* object) {
    if (!object) return;
    Log::Info("[PoseDbg] {}  {} wpos={} lpos={} leul={}", hand, what, PlaceText(object->Position()),
              PlaceText(object->LocalPosition()), AnglesText(object->LocalRotation()));
}

static void LogController(Side side, const Object* object) {
    char hand = side == Side::Left ? 'L' : 'R';
    auto& controller = Headset::Get().State().controllers[side];
    // A missing controller is logged with default poses, so the lines keep their form; ts=-1 tells
    // it from one that is connected but untracked, which has ts=0.
    ControllerState now = controller.value_or(ControllerState());
    Pose grip = now.grip.value_or(Pose()), aim = now.aim.value_or(Pose());
    // The headset tells place and direction together or not at all.
    int trackingState = !controller ? -1 : now.aim ? 3 : 0;
    Log::Info("[PoseDbg] {}  action: pos={} eul={}  aimPos={} aimEul={}  ts={}", hand, PlaceText(grip.position),
              AnglesText(grip.rotation), PlaceText(aim.position), AnglesText(aim.rotation), trackingState);
    Log::Info("[PoseDbg] {}  activeControl: {}", hand, controller ? now.name : "(no active)");
    LogPlaceOf(hand, "TR", object);
    LogPlaceOf(hand, "ParentTR", object ? object->Parent() : nullptr);
}

void PoseDebugLogger::Update() {
    if (Time::Now() < nextLog) return;
    // Counted from now and not from the time that was due, so a long pause gives one report and
    // not a burst.
    nextLog = Time::Now() + logInterval;
    if (headTransform)
        Log::Info("[PoseDbg] HEAD wpos={} weul={}", PlaceText(headTransform->Position()),
                  AnglesText(headTransform->Rotation()));
    LogController(Side::Left, leftControllerTransform.Get());
    LogController(Side::Right, rightControllerTransform.Get());
}

} // namespace lumora
