/*
 * Implements the action functions of an OpenXR runtime: it checks what a program declares, stores
 * its suggested bindings and answers its queries from the controllers in the room. Order matters:
 * actions and bindings come first, attaching then closes the attached sets and all suggestions,
 * and only after it do syncs and state queries succeed. SyncActions copies the controllers into
 * the session, so buttons and sticks change only there, while PlaceOfAction reads the pose from
 * the room itself. Both kinds of query find their input through SourceOf.
 */
#include "support/runtime/Runtime.h"

#include <regex>

namespace lumora::runtime {
namespace {

struct ActionSet : Thing {
    // Once true, the set takes no more actions, and no bindings can be suggested for any profile.
    bool attached = false;
};

struct Action : Thing {
    XrActionType type;
    std::string name, title;
    // A query for one hand or the head must name one of these paths. If there are none, only
    // queries without a path are accepted.
    std::vector<XrPath> users;
};

/// A controller profile. `inputs` is a pattern for the paths of all its inputs after "/user/".
struct Profile {
    // With an `extension`, the profile is only known to an instance that has this extension.
    const char *name, *inputs, *extension = nullptr;
};
#define POSES "grip/pose|aim/pose|"
// For example, "/user/hand/left/input/x/click" belongs to the touch controller, but the same input
// of the right hand does not. An optional group, as after "trackpad", also allows the bare path,
// which stands for both axes together.
constexpr Profile profiles[] = {
    {"khr/simple_controller", "hand/(left|right)/input/(" POSES "select/click|menu/click)"},
    {"oculus/go_controller",
     "hand/(left|right)/input/(" POSES "(system|trigger|back)/click|trackpad(/(x|y|click|touch))?)"},
    {"oculus/touch_controller",
     "hand/(left|right)/input/(" POSES
     "squeeze/value|trigger/(value|touch)|thumbstick(/(x|y|click|touch))?|thumbrest/touch)|"
     "hand/left/input/([xy]/(click|touch)|menu/click)|hand/right/input/([ab]/(click|touch)|system/click)"},
    {"htc/vive_controller", "hand/(left|right)/input/(" POSES
                            "(system|squeeze|menu)/click|trigger/(click|value)|trackpad(/(x|y|click|touch))?)"},
    {"htc/vive_cosmos_controller",
     "hand/(left|right)/input/(" POSES
     "(shoulder|squeeze)/click|trigger/(click|value)|thumbstick(/(x|y|click|touch))?)|"
     "hand/left/input/(x|y|menu)/click|hand/right/input/(a|b|system)/click",
     "XR_HTC_vive_cosmos_controller_interaction"},
    {"htc/vive_pro", "head/input/(system|volume_up|volume_down|mute_mic)/click"},
};
#undef POSES
const std::string profileFolder = "/interaction_profiles/";
// The index is the hand's side, 0 or 1, and also picks the controller in the session and the room.
const std::array<std::string, 2> handPaths{"/user/hand/left", "/user/hand/right"};

void RequireName(const char* name, const char* title) {
    static const std::regex form("[a-z0-9_.-]+");
    // The whole name must match, so an empty name, a capital letter, a space or a slash is
    // refused.
    Require(std::regex_match(name, form), XR_ERROR_PATH_FORMAT_INVALID, "a name is ill-formed");
    Require(*title, XR_ERROR_LOCALIZED_NAME_INVALID, "a title is empty");
}

XrResult CreateActionSet(XrInstance instance, const XrActionSetCreateInfo* info, XrActionSet* handle) {
    RequireName(Typed(info, XR_TYPE_ACTION_SET_CREATE_INFO).actionSetName, info->localizedActionSetName);
    Make<ActionSet>(handle, instance);
    return XR_SUCCESS;
}

XrResult CreateAction(XrActionSet set, const XrActionCreateInfo* info, XrAction* handle) {
    Require(!Get<ActionSet>(set).attached, XR_ERROR_ACTIONSETS_ALREADY_ATTACHED, "its set is attached");
    RequireName(Typed(info, XR_TYPE_ACTION_CREATE_INFO).actionName, info->localizedActionName);
    // The set plays no part in this comparison, so two actions can't share a name or title even if
    // their sets differ. The check precedes Make, so that no refused action is left behind.
    for (Action* other : All<Action>())
        Require(other->name != info->actionName && other->title != info->localizedActionName, XR_ERROR_NAME_DUPLICATED,
                "name or title is taken");
    Action& action = Make<Action>(handle, set);
    action.type = info->actionType;
    action.name = info->actionName;
    action.title = info->localizedActionName;
    action.users.assign(info->subactionPaths, info->subactionPaths + info->countSubactionPaths);
    return XR_SUCCESS;
}

/// Buttons and levers can replace each other. Poses and sticks can't be replaced.
bool Fits(XrActionType type, const std::string& path) {
    // Only the end of the path counts. "thumbstick" alone needs a vector action, but
    // "thumbstick/x" goes with a boolean or float one, just as "trigger/value" does.
    if (path.ends_with("/pose")) return type == XR_ACTION_TYPE_POSE_INPUT;
    if (path.ends_with("/thumbstick") || path.ends_with("/trackpad")) return type == XR_ACTION_TYPE_VECTOR2F_INPUT;
    return type == XR_ACTION_TYPE_BOOLEAN_INPUT || type == XR_ACTION_TYPE_FLOAT_INPUT;
}

XrResult SuggestInteractionProfileBindings(XrInstance handle, const XrInteractionProfileSuggestedBinding* info) {
    Instance& instance = Get<Instance>(handle);
    Require(std::ranges::none_of(All<ActionSet>(), &ActionSet::attached), XR_ERROR_ACTIONSETS_ALREADY_ATTACHED,
            "too late");
    std::string name = instance.TextOf(Typed(info, XR_TYPE_INTERACTION_PROFILE_SUGGESTED_BINDING).interactionProfile);
    auto* profile = std::ranges::find_if(profiles, [&](auto& known) { return profileFolder + known.name == name; });
    Require(profile != std::end(profiles) && (!profile->extension || instance.Has(profile->extension)),
            XR_ERROR_PATH_UNSUPPORTED, "the profile is unknown");
    // The parentheses hold the pattern's outer alternatives together, so that "/user/" stands
    // before each of them and not only before the first.
    std::regex inputs(std::string("/user/(") + profile->inputs + ")");
    std::vector<std::pair<XrAction, std::string>> bindings;
    for (uint32_t index = 0; index < info->countSuggestedBindings; index++) {
        auto [action, binding] = info->suggestedBindings[index];
        const std::string& path = instance.TextOf(binding);
        Require(std::regex_match(path, inputs), XR_ERROR_PATH_UNSUPPORTED, "a path is not in the profile");
        Require(Fits(Get<Action>(action).type, path), XR_ERROR_PATH_UNSUPPORTED,
                "a path is of another type than its action");
        bindings.emplace_back(action, path);
    }
    // Stored only when every path has passed, so a refused call keeps the earlier bindings, and an
    // accepted one replaces all of this profile's. The key is the name without its folder, such as
    // "oculus/touch_controller", as the controllers have it too.
    instance.bindings[profile->name] = bindings;
    return XR_SUCCESS;
}

XrResult AttachSessionActionSets(XrSession handle, const XrSessionActionSetsAttachInfo* info) {
    // The exchange sets the flag and tests its old value in one step, so a second call for the
    // session is refused.
    Require(!std::exchange(Session::Living(handle).attached, true), XR_ERROR_ACTIONSETS_ALREADY_ATTACHED, "only once");
    for (uint32_t index = 0; index < Typed(info, XR_TYPE_SESSION_ACTION_SETS_ATTACH_INFO).countActionSets; index++)
        Get<ActionSet>(info->actionSets[index]).attached = true;
    return XR_SUCCESS;
}

Session& Attached(XrSession handle) {
    Session& session = Session::Living(handle);
    Require(session.attached, XR_ERROR_ACTIONSET_NOT_ATTACHED, "no actions are attached");
    return session;
}

XrResult SyncActions(XrSession handle, const XrActionsSyncInfo* info) {
    Session& session = Attached(handle);
    // Without focus or without an active set, SourceOf finds nothing and all actions become
    // inactive. That matters when focus is lost: the session keeps its last copy of the
    // controllers, and a held button would otherwise stay pressed.
    session.inputActive = Typed(info, XR_TYPE_ACTIONS_SYNC_INFO).countActiveActionSets > 0 && Room().focused;
    if (!Room().focused) return XR_SESSION_NOT_FOCUSED;
    auto before = std::exchange(session.controllers, Room().controllers);
    session.headButton = Room().headButton;
    auto profile = [](auto& controller) { return controller.profile.View(); };
    // Only the profiles are compared, hand by hand. Pressing a button sends no event, but
    // exchanging a controller for one of another kind does.
    if (!std::ranges::equal(before, session.controllers, {}, profile, profile))
        Instance::The().Tell(
            XrEventDataInteractionProfileChanged{XR_TYPE_EVENT_DATA_INTERACTION_PROFILE_CHANGED, nullptr, handle});
    return XR_SUCCESS;
}

XrResult GetCurrentInteractionProfile(XrSession handle, XrPath user, XrInteractionProfileState* out) {
    Instance& instance = Instance::The();
    // If the path is not found, the result is the end of the array, which is 2. So the head is
    // refused too.
    size_t side = size_t(std::ranges::find(handPaths, instance.TextOf(user)) - handPaths.begin());
    Require(side < 2, XR_ERROR_PATH_UNSUPPORTED, "it is no hand");
    std::string name(Attached(handle).controllers[side].profile.View());
    // The null path tells the program that it has suggested no bindings for what this hand holds.
    Typed(out, XR_TYPE_INTERACTION_PROFILE_STATE).interactionProfile =
        instance.bindings.contains(name) ? instance.PathOf(profileFolder + name) : XR_NULL_PATH;
    return XR_SUCCESS;
}

/// An input of a connected device: the hand (or -1 for the head) and the path below "input".
struct Source {
    int side;
    std::string input;
};

// Searches the head, then the left hand, then the right, and takes the first match. An action that
// is bound to both triggers and is asked for without a path thus follows the left one, if that
// hand's controller has the binding; the two values are not combined.
std::optional<Source> SourceOf(const Session& session, XrAction action, XrPath user) {
    Instance& instance = Instance::The();
    Require(!user || std::ranges::count(Get<Action>(action).users, user), XR_ERROR_PATH_UNSUPPORTED,
            "the action was not made for this hand");
    for (int side : {-1, 0, 1}) {
        std::string device = side < 0 ? "/user/head" : handPaths[side], prefix = device + "/input/";
        // The head has one fixed profile. A hand uses that of the controller it held at the last
        // sync, so a change of controller also changes which bindings count.
        auto bound = instance.bindings.find(side < 0 ? "htc/vive_pro" : session.controllers[side].profile.letters);
        if (!session.inputActive || bound == instance.bindings.end() || (user && instance.TextOf(user) != device))
            continue;
        // A profile's bindings mix both hands; the prefix keeps those of this device.
        // "/user/hand/left/input/trigger/value" becomes "trigger/value".
        for (auto& [boundAction, path] : bound->second)
            if (boundAction == action && path.starts_with(prefix)) return Source{side, path.substr(prefix.size())};
    }
    return {};
}

/// Empty while the action is not active.
std::optional<glm::vec2> ValueOf(XrSession handle, const XrActionStateGetInfo* info, XrActionType type) {
    Session& session = Attached(handle);
    Require(Get<Action>(Typed(info, XR_TYPE_ACTION_STATE_GET_INFO).action).type == type, XR_ERROR_ACTION_TYPE_MISMATCH,
            "the action is of another type");
    auto source = SourceOf(session, info->action, info->subactionPath);
    if (!source) return {};
    // The head's button fills both components. Boolean and float queries read only x.
    return source->side < 0 ? glm::vec2(session.headButton) : session.controllers[source->side][source->input];
}

XrResult GetActionStateBoolean(XrSession session, const XrActionStateGetInfo* info, XrActionStateBoolean* out) {
    auto value = ValueOf(session, info, XR_ACTION_TYPE_BOOLEAN_INPUT);
    Typed(out, XR_TYPE_ACTION_STATE_BOOLEAN).isActive = value.has_value();
    // A lever can drive a boolean action: at 0.5 it is not yet pressed, at 0.6 it is. An inactive
    // action reads as false.
    out->currentState = value && value->x > 0.5f;
    return XR_SUCCESS;
}

XrResult GetActionStateFloat(XrSession session, const XrActionStateGetInfo* info, XrActionStateFloat* out) {
    auto value = ValueOf(session, info, XR_ACTION_TYPE_FLOAT_INPUT);
    Typed(out, XR_TYPE_ACTION_STATE_FLOAT).isActive = value.has_value();
    out->currentState = value ? value->x : 0;
    return XR_SUCCESS;
}

XrResult GetActionStateVector2f(XrSession session, const XrActionStateGetInfo* info, XrActionStateVector2f* out) {
    auto value = ValueOf(session, info, XR_ACTION_TYPE_VECTOR2F_INPUT);
    Typed(out, XR_TYPE_ACTION_STATE_VECTOR2F).isActive = value.has_value();
    out->currentState = value ? XrVector2f{value->x, value->y} : XrVector2f{};
    return XR_SUCCESS;
}

XrResult GetActionStatePose(XrSession session, const XrActionStateGetInfo* info, XrActionStatePose* out) {
    // Only the existence of a source counts here. Where the hand is comes from PlaceOfAction.
    Typed(out, XR_TYPE_ACTION_STATE_POSE).isActive = ValueOf(session, info, XR_ACTION_TYPE_POSE_INPUT).has_value();
    return XR_SUCCESS;
}

XrResult CreateActionSpace(XrSession session, const XrActionSpaceCreateInfo* info, XrSpace* handle) {
    Require(Get<Action>(Typed(info, XR_TYPE_ACTION_SPACE_CREATE_INFO).action).type == XR_ACTION_TYPE_POSE_INPUT,
            XR_ERROR_ACTION_TYPE_MISMATCH, "the action is no pose");
    // Called only for its check that the action was made for this hand. The source itself is
    // dropped, because PlaceOfAction looks it up anew and so follows a change of controller.
    SourceOf(Session::Living(session), info->action, info->subactionPath);
    Place offset = ToPlace(info->poseInActionSpace);
    Space& space = Make<Space>(handle, session);
    space.session = session;
    space.action = info->action;
    space.hand = info->subactionPath;
    space.offset = offset;
    return XR_SUCCESS;
}

// The values are not read; the array exists for what OFFER does with each function during
// initialisation.
[[maybe_unused]] const bool actionFunctions[] = {
    OFFER(CreateActionSet),         OFFER(CreateAction),        OFFER(SuggestInteractionProfileBindings),
    OFFER(AttachSessionActionSets), OFFER(SyncActions),         OFFER(GetCurrentInteractionProfile),
    OFFER(GetActionStateBoolean),   OFFER(GetActionStateFloat), OFFER(GetActionStateVector2f),
    OFFER(GetActionStatePose),      OFFER(CreateActionSpace)};

} // namespace

std::optional<Place> PlaceOfAction(const Space& space) {
    auto source = SourceOf(Get<Session>(space.session), space.action, space.hand);
    // The side can't be -1 here: spaces are made for pose actions only, Fits binds these only to
    // pose paths, and the head's profile has none.
    if (!source || !Room().controllers[source->side].tracked) return {};
    Place aim = Room().controllers[source->side].aim;
    // The room holds just the aim, so the grip is derived from it: 4 cm lower and 8 cm further
    // back along the aim's own axes, and turned. The space's own offset is not included in the
    // result.
    return source->input == "aim/pose" ? aim : aim * Place{{0, -0.04f, 0.08f}, HeadsetRoom::Turned(0, 60)};
}

} // namespace lumora::runtime
