/*
 * Polls controllers, keys, mouse and touch in each frame and turns what is held into single
 * events. A press can go three ways: to the program's own event, which the edition may switch off,
 * to the edition's handler, and to a skin variable. Changes are found by comparison with values
 * kept from earlier frames, so Update must run regularly. Clicks in a row are gathered first and
 * reported when the series is over.
 */
#include "xr/devices/ControllerButtons.h"

#include "engine/base/Clock.h"
#include "engine/base/Log.h"
#include "engine/base/Texts.h"
#include "engine/pointers/Pointers.h"
#include "engine/scene/World.h"
#include "engine/ui/Dropdown.h"
#include "engine/ui/InputField.h"
#include "engine/web/WebView.h"
#include "engine/xr/Headset.h"
#include "foundation/edition/Customization.h"
#include "foundation/language/LanguageTools.h"
#include "foundation/ports/AppInfo.h"
#include "foundation/ports/Dialogs.h"
#include "foundation/ports/GuidedSession.h"
#include "foundation/preferences/Preferences.h"
#include "state/skin/SkinVariables.h"
#include "xr/devices/InputHelper.h"
#include "xr/devices/XRManager.h"

#include <algorithm>
#include <cmath>

namespace lumora {

namespace {

using SwipeDirection = ControllerButtons::SwipeDirection;
using Control = std::optional<bool> ControllerControls::*;

/// The time in seconds without a further click after which a series of clicks is over.
constexpr double clickTimeLimit = 0.3;

const AppController& Edition() { return Customization::Get().appController; }
const PerSide<std::optional<ControllerState>>& Controllers() { return Headset::Get().State().controllers; }

// True if at least one of the two controllers holds the control; a missing controller or a control
// it does not have counts as not held.
bool AnyHolds(Control control) {
    return std::ranges::any_of(bothSides,
                               [=](Side side) { return Controllers()[side] && *Controllers()[side].*control == true; });
}

void ShowToSkin(std::string_view variable, bool pressed) {
    // Writes just on a change, so calling this in each frame does not set the variable again and
    // again.
    if (SkinVariables::GetBool(variable) != pressed)
        SkinVariables::SetVariableValue(variable, VariableOperation::Set, pressed ? "true" : "false", true, true);
}

SwipeDirection DirectionOf(glm::vec2 axis) {
    constexpr float deadZone = 0.4f;
    glm::vec2 size = glm::abs(axis);
    // The longer part wins: (0.5, -0.6) is Down. An exact diagonal has no winner and gives None,
    // as does (0.3, 0.2), which stays below the dead zone.
    if (size.x == size.y || std::max(size.x, size.y) < deadZone) return SwipeDirection::None;
    if (size.x > size.y) return axis.x > 0 ? SwipeDirection::Right : SwipeDirection::Left;
    return axis.y > 0 ? SwipeDirection::Up : SwipeDirection::Down;
}

/// The arrow key that was let go; none while the arrows move a selection or a caret.
std::optional<SwipeDirection> ReleasedArrow() {
    if (Pointers::Get().Selected()) return {};
    constexpr std::array arrows{Key::Left, Key::Right, Key::Up, Key::Down};
    auto key = std::ranges::find_if(arrows, InputHelper::KeyUp);
    // The place in the array becomes the direction, so the arrows must stand in the order of
    // SwipeDirection. If two are let go in one frame, the earlier in the array wins.
    return key == arrows.end() ? std::nullopt : std::optional(SwipeDirection(key - arrows.begin()));
}

/// Whether the escape key ends typing or closes an open list, and so must do nothing else.
bool WidgetWantsEscape() {
    // An open list counts wherever it is, even if nothing is selected; a field or a page counts
    // just while it is selected.
    Object* selected = Pointers::Get().Selected();
    auto* page = selected ? selected->Get<WebView>() : nullptr;
    return (selected && selected->Get<InputField>() && Pointers::Get().KeysReach(*selected)) ||
           (page && page->TakesEscape()) || std::ranges::any_of(World::Get().All<Dropdown>(), &Dropdown::IsOpen);
}

} // namespace

// One button's state in this frame and what a press sets off. It refers to the event and does not
// own it, so it is meant to live for one call of CheckButton.
struct ControllerButtons::Button {
    bool held;
    std::string_view variable;
    const Event<>& press;
    /// The edition has switched off the program's own reaction, and reacts itself.
    bool overridden = false;
    // Called on a press even if the program's own reaction is overridden; null if the edition has
    // no handler for the button.
    void (AppController::*handle)() const = nullptr;
    // Whether a press has to pass IsButtonAllowed first.
    bool waitsForGuide = false;
};

void ControllerButtons::Awake() { Claim(*this); }

void ControllerButtons::Start() {
    Headset::Get().onWorn.Add(*this, HeadsetWorn);
    Headset::Get().onCentred.Add(*this, [] { headsetCentredEvent(); });
}

void ControllerButtons::Update() {
    CheckEscapeButton();
    CheckButtons();
    CheckMultipleClicks();
    // One of the two reads the sticks, never both in a frame. CheckTouchpadClick does not write
    // PrimaryAxis.
    UsesTouchpadClicks() ? CheckTouchpadClick() : CheckSwipe();
    CheckShortcuts();
}

void ControllerButtons::CheckEscapeButton() {
    // Decided when the key goes down and kept until it is let go: by then the widget may have
    // closed, and the same stroke would count as a second escape.
    if (InputHelper::KeyDown(Key::Escape)) escapeTaken = WidgetWantsEscape();
    bool escape = InputHelper::KeyUp(Key::Escape) && !escapeTaken;
    // The back key and the gamepad's button act without regard to escapeTaken.
    if (!escape && !InputHelper::KeyUp(Key::Back) && !Input::State().gamepadEast.up) return;
    Log::Info("X [ControllerButtons CheckEscapeButton] Escape button pressed");
    if (!Edition().overrideEscapeClickActions) escapeButtonPress();
    Edition().HandleEscapeClick();
}

// Follows the pattern of the escape button: the override silences the event, while the edition's
// handler is called in both cases.
void ControllerButtons::EmptyClick() {
    Log::Info("X [ControllerButtons EmptyClick] Background clicked");
    if (!Edition().overrideEmptyClickActions) emptyButtonPress();
    Edition().HandleEmptyClick();
}

void ControllerButtons::HeadsetWorn(bool worn) {
    // Outside VR, putting the headset on or off is not passed on.
    if (!XRManager::vrActive) return;
    Log::Info("X [ControllerButtons HeadsetWorn] Headset {}", worn ? "worn" : "removed");
    (worn ? headsetWornEvent : headsetRemovedEvent)();
    worn ? Edition().HandleHeadsetWorn() : Edition().HandleHeadsetRemoved();
}

void ControllerButtons::CheckButtons() {
    const AppController& edition = Edition();
    constexpr std::string_view primary = "lumo_controller_primarypressed";
    CheckButton({AnyHolds(&ControllerControls::primary), primary, primaryButtonPress,
                 edition.overridePrimaryButtonActions, &AppController::HandlePrimaryButtonPress});
    CheckButton({AnyHolds(&ControllerControls::secondary), "lumo_controller_secondarypressed", secondaryButtonPress,
                 edition.overrideSecondaryButtonActions, &AppController::HandleSecondaryButtonPress, true});
    CheckButton({AnyHolds(&ControllerControls::menu), "lumo_controller_menupressed", menuButtonPress,
                 edition.overrideMenuButtonActions, &AppController::HandleMenuButtonPress, true});
    // The grip has neither an override nor a handler of the edition, so its press goes to the
    // event and the skin alone.
    CheckButton({AnyHolds(&ControllerControls::squeeze), "lumo_controller_grippressed", gripButtonPress});
    // For skins, Ctrl+F acts as the first button, held for one frame.
    ShowToSkin(primary, lastStates[primary] || (InputHelper::Ctrl() && InputHelper::KeyDown(Key::F)));
}

void ControllerButtons::CheckButton(const Button& button) {
    if (button.held == lastStates[button.variable]) return;
    // Returns before the state is stored, so a held button is tested again in the next frame: if
    // the guide releases the visitor meanwhile, the press takes effect then. Letting go is not
    // held back.
    if (button.held && button.waitsForGuide && !IsButtonAllowed()) return;
    lastStates[button.variable] = button.held;
    if (button.held && !button.overridden) button.press();
    if (button.held && button.handle) (Edition().*button.handle)();
    ShowToSkin(button.variable, button.held);
}

bool ControllerButtons::IsButtonAllowed() {
    SessionStatus session = GuidedSession::Get().Status();
    // Guide and host are exempt, and so is someone who has not joined. A joined visitor is refused
    // while the session is locked or the visitor follows.
    bool visitor = session.available && session.joined && !session.guide && !session.host;
    return !visitor || !(session.locked || session.following);
}

bool ControllerButtons::UsesTouchpadClicks() {
    return ContainsIgnoringCase(AppInfo::appDevice, "Pico G2 4K") ||
           ContainsIgnoringCase(AppInfo::appDevice, "Pico G3");
}

void ControllerButtons::CheckSwipe() {
    // Starts from zero in each frame, so the axis does not stay pushed when the controllers
    // vanish.
    PrimaryAxis = {0, 0};
    for (Side side : bothSides) {
        auto& controller = Controllers()[side];
        if (!controller || !controller->stick) continue;
        glm::vec2 axis = *controller->stick;
        // The stick that is pushed further wins: with (0.2, 0) on the left and (0, -0.9) on the
        // right, the axis is (0, -0.9).
        if (glm::length(axis) > glm::length(PrimaryAxis)) PrimaryAxis = axis;
        SwipeDirection direction = DirectionOf(axis);
        // Reports a change once for each hand; a stick held to one side does not repeat it. The
        // return to the middle is a change too, and is reported as None.
        if (std::exchange(lastSwipes[side], direction) != direction) Swiped(direction);
    }
    // An arrow key sends its direction once, with no None after it.
    if (auto arrow = ReleasedArrow()) Swiped(*arrow);
}

void ControllerButtons::Swiped(SwipeDirection direction) {
    const std::array events{&swipeLeft, &swipeRight, &swipeUp, &swipeDown};
    // None has no event of its own and would index past the array; it reaches swipeEvent alone.
    // The array's order must match SwipeDirection.
    if (direction != SwipeDirection::None) events[size_t(direction)]->Invoke();
    swipeEvent(direction);
}

void ControllerButtons::CheckTouchpadClick() {
    for (Side side : bothSides) {
        auto& controller = Controllers()[side];
        if (!controller || !controller->stick || !controller->stickPressed) continue;
        // The old state is replaced even if no click follows, so that a touchpad held down counts
        // once.
        bool clicked = *controller->stickPressed, before = std::exchange(lastTouchpadClicks[side], clicked);
        if (!clicked || before) continue;
        glm::vec2 axis = *controller->stick;
        // On this model, the touchpad is built in sideways.
        if (EqualsIgnoringCase(AppInfo::appDevice, "Pico G3")) axis = {axis.y, -axis.x};
        // A click near the middle is sent as None. On the sideways touchpad, a raw (0, 1) has
        // become (1, 0) and so counts as Right.
        clickEvent(DirectionOf(axis));
    }
    if (auto arrow = ReleasedArrow()) clickEvent(*arrow);
}

void ControllerButtons::CheckMultipleClicks() {
    // Clears what TimesClicked showed in the frame before, so skins see a single click as a pulse
    // of one frame.
    ShowToSkin("lumo_controller_triggerpressed", false);
    if (IsNewClick()) {
        clickCount++;
        lastClickTime = Time::Now();
    }
    // Each click restarts the wait: clicks at 0, 0.2 and 0.4 seconds make a series of three, which
    // is reported from 0.7 on. The count is reset before the report.
    if (clickCount > 0 && Time::Now() - lastClickTime >= clickTimeLimit) TimesClicked(std::exchange(clickCount, 0));
}

bool ControllerButtons::IsNewClick() {
    // Both triggers share one state, so pulling the second while the first is held is no new
    // click. It is updated before mouse and touch are asked, which keeps it right whichever of
    // them clicked.
    bool trigger = AnyHolds(&ControllerControls::trigger), before = std::exchange(lastTrigger, trigger);
    return (trigger && !before) || InputHelper::MouseLeftDown() || InputHelper::TouchDown();
}

void ControllerButtons::TimesClicked(int count) {
    auto hasTrigger = [](Side side) { return Controllers()[side] && Controllers()[side]->trigger.has_value(); };
    // The count does not tell where a click came from: a mouse click also shows as the trigger if
    // a controller with a trigger is present. Four or more clicks set off nothing.
    if (count == 1 && std::ranges::any_of(bothSides, hasTrigger)) ShowToSkin("lumo_controller_triggerpressed", true);
    if (count == 2) onDoubleClick();
    if (count == 3) onTripleClick();
}

void ControllerButtons::CheckShortcuts() {
    // Ctrl+G is left alone while the user types.
    if (!InputHelper::Ctrl() || !InputHelper::KeyDown(Key::G) || InputHelper::Typing()) return;
    // The wanted new value, the reverse of the stored one; the message is chosen by it before it
    // is stored.
    bool gaze = !preferences.gazeMode.Get();
    Dialogs::Get().ShowError(LanguageTools::GetTranslation("Gaze/HowToToggle"),
                             LanguageTools::GetTranslation(gaze ? "Gaze/Enabled" : "Gaze/Disabled"), 2, {}, {}, "blue");
    preferences.gazeMode.Set(gaze);
}

} // namespace lumora
