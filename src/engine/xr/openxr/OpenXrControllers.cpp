/*
 * Reads both controllers and the headset's button through OpenXR actions, which stand between the
 * program's controls and the buttons of each model. The constructor makes the actions, suggests
 * bindings for known models and attaches the set to the session. Sync then stores the controls,
 * using the previous values to steady the trigger and squeeze. Read copies that stored state and
 * adds the poses for the moment it is given, so poses can be located anew without reading the
 * controls again.
 */
#include "engine/xr/openxr/OpenXrControllers.h"

#include "engine/base/Log.h"

#include <cstring>

namespace lumora {

// One control of a model. With a single path both hands use it; a second path is for models whose
// hands differ, such as x on the left and a on the right.
struct OpenXrControllers::Binding {
    Action action;
    /// The control's path below the hand's "input"; null: that hand has none.
    const char *left, *right = left;
};

struct OpenXrControllers::Profile {
    const char* name;
    std::vector<Binding> bindings;
    /// The extension that the profile needs; null: every runtime knows it.
    const char* extension = nullptr;
};

// The order matters: bindings refer to actions, and OpenXR accepts neither new actions in a set
// nor new suggestions once the set is attached. The hands' paths come first because MakeActions
// and Suggest build on them.
OpenXrControllers::OpenXrControllers(const OpenXrRuntime& runtime, XrSession session)
    : runtime(runtime), session(session), hands{runtime.PathOf("/user/hand/left"), runtime.PathOf("/user/hand/right")} {
    MakeActions();
    SuggestBindings();
    for (Side side : bothSides)
        for (Action pose : {Grip, Aim}) {
            // A pose action is followed through a space of its own. There is one for each hand, as
            // the action itself serves both.
            XrActionSpaceCreateInfo info{XR_TYPE_ACTION_SPACE_CREATE_INFO, nullptr, actions[pose], hands[side],
                                         OpenXr::identity};
            OpenXr::Check(xrCreateActionSpace(session, &info, &(pose == Grip ? gripSpaces : aimSpaces)[side]),
                          "follow a controller");
        }
    XrSessionActionSetsAttachInfo attach{XR_TYPE_SESSION_ACTION_SETS_ATTACH_INFO, nullptr, 1, &set};
    OpenXr::Check(xrAttachSessionActionSets(session, &attach), "take the controllers");
}

void OpenXrControllers::MakeActions() {
    XrActionSetCreateInfo setInfo{XR_TYPE_ACTION_SET_CREATE_INFO, nullptr, "tour", "Tour"};
    OpenXr::Check(xrCreateActionSet(runtime.Instance(), &setInfo, &set), "name the controls");
    // Users see the titles where their runtime lets them bind controls anew.
    auto make = [this](Action action, XrActionType type, const char* name, const char* title) {
        XrPath both[]{hands.left, hands.right};
        // Naming both hands lets one action be asked for each hand separately. The headset's
        // button belongs to no hand, so it names none and is asked with XR_NULL_PATH.
        XrActionCreateInfo info{XR_TYPE_ACTION_CREATE_INFO, nullptr, "", type, action == HeadButton ? 0u : 2u, both};
        std::strcpy(info.actionName, name);
        std::strcpy(info.localizedActionName, title);
        OpenXr::Check(xrCreateAction(set, &info, &actions[action]), "name a control");
    };
    make(Grip, XR_ACTION_TYPE_POSE_INPUT, "grip", "Hand");
    make(Aim, XR_ACTION_TYPE_POSE_INPUT, "aim", "Laser");
    make(Trigger, XR_ACTION_TYPE_FLOAT_INPUT, "trigger", "Click");
    make(Squeeze, XR_ACTION_TYPE_FLOAT_INPUT, "squeeze", "Magnifier");
    make(Primary, XR_ACTION_TYPE_BOOLEAN_INPUT, "primary", "First button");
    make(Secondary, XR_ACTION_TYPE_BOOLEAN_INPUT, "secondary", "Back");
    make(Menu, XR_ACTION_TYPE_BOOLEAN_INPUT, "menu", "Menu");
    make(Stick, XR_ACTION_TYPE_VECTOR2F_INPUT, "stick", "Turn and scroll");
    make(StickPressed, XR_ACTION_TYPE_BOOLEAN_INPUT, "stick_pressed", "Press the stick");
    make(HeadButton, XR_ACTION_TYPE_BOOLEAN_INPUT, "head_button", "Click with the headset");
}

void OpenXrControllers::SuggestBindings() {
    // A null right path leaves that hand without the control, so Held answers none there, not
    // false. The trackpads feed the same actions as the sticks, and the rest of the code need not
    // tell them apart.
    const Binding trigger{Trigger, "trigger/value"}, primary{Primary, "x/click", "a/click"},
        secondary{Secondary, "y/click", "b/click"}, leftMenu{Menu, "menu/click", nullptr}, stick{Stick, "thumbstick"},
        stickPressed{StickPressed, "thumbstick/click"}, pad{Stick, "trackpad"},
        padPressed{StickPressed, "trackpad/click"};
    // Trigger and Squeeze are float actions, yet some models offer only a click. The runtime then
    // reports 0 or 1, which lies clearly on one side of both thresholds in ReadControls.
    const Profile known[] = {
        {"khr/simple_controller", {{Trigger, "select/click"}, {Menu, "menu/click"}}},
        {"oculus/touch_controller",
         {trigger, {Squeeze, "squeeze/value"}, primary, secondary, leftMenu, stick, stickPressed}},
        {"oculus/go_controller", {{Trigger, "trigger/click"}, {Secondary, "back/click"}, pad, padPressed}},
        {"htc/vive_controller", {trigger, {Squeeze, "squeeze/click"}, {Menu, "menu/click"}, pad, padPressed}},
        {"htc/vive_cosmos_controller",
         {trigger, {Squeeze, "squeeze/click"}, primary, secondary, leftMenu, stick, stickPressed},
         XR_HTC_VIVE_COSMOS_CONTROLLER_INTERACTION_EXTENSION_NAME},
        {"htc/vive_pro", {{HeadButton, "system/click"}}},
    };
    // A profile from an extension may be named only if that extension is enabled, so it is skipped
    // otherwise.
    for (auto& profile : known)
        if (!profile.extension || runtime.Has(profile.extension)) Suggest(profile);
}

void OpenXrControllers::Suggest(const Profile& profile) {
    std::vector<XrActionSuggestedBinding> list;
    auto add = [&](Action action, std::string_view who, const char* control) {
        if (control) list.push_back({actions[action], runtime.PathOf(fmt::format("/user/{}/input/{}", who, control))});
    };
    std::vector<Binding> bindings = profile.bindings;
    // Every hand-held model gets the two poses here, so the table need not repeat them. The first
    // binding decides, which means a profile must not mix HeadButton with hand controls, and its
    // list must not be empty.
    if (bindings.front().action != HeadButton)
        bindings.insert(bindings.end(), {{Grip, "grip/pose"}, {Aim, "aim/pose"}});
    for (auto [action, left, right] : bindings) {
        // The headset's button has one path, under "head". Its right path, which defaults to the
        // left one, is passed over so that it is not bound twice.
        add(action, action == HeadButton ? "head" : "hand/left", left);
        if (action != HeadButton) add(action, "hand/right", right);
    }
    XrInteractionProfileSuggestedBinding suggestion{
        XR_TYPE_INTERACTION_PROFILE_SUGGESTED_BINDING, nullptr,
        runtime.PathOf(std::string("/interaction_profiles/") + profile.name), uint32_t(list.size()), list.data()};
    // The other profiles still serve.
    if (XR_FAILED(xrSuggestInteractionProfileBindings(runtime.Instance(), &suggestion)))
        Log::Info("[OpenXrControllers] The runtime does not take the controls of {}", profile.name);
}

// The names are kept as text, so that Sync need not ask the runtime in each frame. A null path
// means that no profile is active for that hand, and gives an empty name.
void OpenXrControllers::ProfilesChanged() {
    for (Side side : bothSides) {
        XrInteractionProfileState state{XR_TYPE_INTERACTION_PROFILE_STATE};
        OpenXr::Check(xrGetCurrentInteractionProfile(session, hands[side], &state), "ask which controllers there are");
        profiles[side] = state.interactionProfile ? runtime.TextOf(state.interactionProfile) : "";
    }
}

void OpenXrControllers::Sync() {
    XrActiveActionSet active{set, XR_NULL_PATH};
    XrActionsSyncInfo info{XR_TYPE_ACTIONS_SYNC_INFO, nullptr, 1, &active};
    XrResult result = xrSyncActions(session, &info);
    // XR_SESSION_NOT_FOCUSED is a success code and passes this check; the loop below tells it
    // apart.
    OpenXr::Check(result, "read the controllers");
    // Without focus the runtime reports all actions as inactive, so the button then counts as
    // released.
    headButton = Held(HeadButton, XR_NULL_PATH).value_or(false);
    for (Side side : bothSides) {
        auto& controller = controllers[side];
        // Without focus the actions look just as they do for a missing controller, so ReadControls
        // would report it as gone. A known controller is replaced by a blank state with its name
        // instead: connected, but holding nothing.
        if (result != XR_SESSION_NOT_FOCUSED)
            controller = ReadControls(side);
        else if (controller) // the controller is not gone: only the headset's menu uses it now
            controller.emplace().name = profiles[side];
    }
}

// State selects the matching OpenXR function and structure type at compile time. It must fit the
// type that MakeActions gave the action, or the runtime refuses the call and Check throws.
template <class State> std::optional<State> OpenXrControllers::Ask(Action action, XrPath who) const {
    XrActionStateGetInfo which{XR_TYPE_ACTION_STATE_GET_INFO, nullptr, actions[action], who};
    State state{};
    auto ask = [&](XrStructureType type, auto function) {
        state.type = type;
        OpenXr::Check(function(session, &which, &state), "read a control");
    };
    if constexpr (std::same_as<State, XrActionStateBoolean>) ask(XR_TYPE_ACTION_STATE_BOOLEAN, xrGetActionStateBoolean);
    if constexpr (std::same_as<State, XrActionStateFloat>) ask(XR_TYPE_ACTION_STATE_FLOAT, xrGetActionStateFloat);
    if constexpr (std::same_as<State, XrActionStateVector2f>)
        ask(XR_TYPE_ACTION_STATE_VECTOR2F, xrGetActionStateVector2f);
    if constexpr (std::same_as<State, XrActionStatePose>) ask(XR_TYPE_ACTION_STATE_POSE, xrGetActionStatePose);
    return state.isActive ? std::optional(state) : std::nullopt;
}

std::optional<bool> OpenXrControllers::Held(Action action, XrPath who) const {
    auto state = Ask<XrActionStateBoolean>(action, who);
    return state ? std::optional<bool>(state->currentState) : std::nullopt;
}

std::optional<ControllerState> OpenXrControllers::ReadControls(Side side) const {
    XrPath hand = hands[side];
    // The aim pose is bound for each hand-held model, so its being active shows that a controller
    // is there. It may be connected without being tracked; then only the poses from Read are
    // missing.
    if (!Ask<XrActionStatePose>(Aim, hand)) return {};
    // The state from the last Sync is still stored here, as Sync assigns the new one after this
    // returns. A controller that has just appeared starts with nothing held.
    ControllerState now, before = controllers[side].value_or(ControllerState());
    now.name = profiles[side];
    now.primary = Held(Primary, hand);
    now.secondary = Held(Secondary, hand);
    now.menu = Held(Menu, hand);
    now.stickPressed = Held(StickPressed, hand);
    if (auto stick = Ask<XrActionStateVector2f>(Stick, hand))
        now.stick = {stick->currentState.x, stick->currentState.y};
    // A press needs more than 0.6, and holds until the pull is 0.4 or less. Pulls of 0.5, 0.7,
    // 0.5, 0.3 give released, held, held, released. An inactive control gives none and leaves the
    // pull at 0.
    auto pulled = [&](Action action, float& pull, std::optional<bool> wasHeld) -> std::optional<bool> {
        auto state = Ask<XrActionStateFloat>(action, hand);
        if (!state) return {};
        pull = state->currentState;
        // A finger that trembles halfway does not click again and again.
        return pull > (wasHeld == true ? 0.4f : 0.6f);
    };
    now.trigger = pulled(Trigger, now.triggerPull, before.trigger);
    now.squeeze = pulled(Squeeze, now.squeezePull, before.squeeze);
    return now;
}

// Fills in only the button and the controllers; the rest of the state is left as it was. Poses go
// into the copy, so the stored controllers keep none.
void OpenXrControllers::Read(const OpenXr::Moment& moment, HeadsetState& state) const {
    state.button = headButton;
    state.controllers = controllers;
    for (Side side : bothSides)
        if (auto& controller = state.controllers[side]) {
            controller->grip = moment.Locate(gripSpaces[side]);
            controller->aim = moment.Locate(aimSpaces[side]);
        }
}

} // namespace lumora
