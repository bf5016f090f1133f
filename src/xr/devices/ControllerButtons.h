#pragma once

#include "engine/base/Event.h"
#include "engine/pointers/Pointer.h"
#include "engine/xr/HeadsetState.h"

#include <map>
#include <string_view>

namespace lumora {

/// Turns the buttons of controllers and a few keys into events. Both controllers count as one: a button is pressed when
/// the first of the two goes down.
class ControllerButtons : public Component, public Singleton<ControllerButtons> {
public:
    enum class SwipeDirection { Left, Right, Up, Down, None };

    /// Before the widgets' turn: a field that is typed into still holds the escape key then.
    static constexpr int updateOrder = -100;
    void Awake() override;
    void Start() override;
    void Update() override;

    /// Back: the Escape key was let go, or a phone's or gamepad's back control.
    static inline Event<> escapeButtonPress;
    /// A click that met nothing.
    static inline Event<> emptyButtonPress;
    /// Buttons A and X are the primary one, B and Y the secondary one. While a guide leads, the secondary and the menu
    /// button do nothing.
    static inline Event<> primaryButtonPress, secondaryButtonPress, menuButtonPress, gripButtonPress;
    /// Whether these two do something now.
    static bool IsButtonAllowed();

    /// A stick was pushed aside, or an arrow key let go.
    static inline Event<> swipeLeft, swipeRight, swipeUp, swipeDown;
    /// The swipe with its direction, and None when the stick is back in the middle.
    static inline Event<SwipeDirection> swipeEvent;
    /// Replaces the swipes on headsets with a touchpad that is pressed; None is the pad's middle.
    static inline Event<SwipeDirection> clickEvent;
    static bool UsesTouchpadClicks();
    /// The stick that is pushed furthest now.
    static inline glm::vec2 PrimaryAxis{0};

    /// Two or three quick clicks of a trigger, the mouse or a finger. Raised when no further click has come.
    static inline Event<> onDoubleClick, onTripleClick;

    static inline Event<> headsetWornEvent, headsetRemovedEvent;
    /// What was ahead is no longer ahead: the user has recentred the headset, by its own means or by the player's.
    static inline Event<> headsetCentredEvent;

    static void EmptyClick();

private:
    struct Button;
    void CheckEscapeButton();
    void CheckButtons();
    void CheckButton(const Button& button);
    void CheckTouchpadClick();
    void CheckSwipe();
    static void Swiped(SwipeDirection direction);
    void CheckMultipleClicks();
    bool IsNewClick();
    static void TimesClicked(int count);
    static void CheckShortcuts();
    static void HeadsetWorn(bool worn);

    /// Whether a button was held, by the variable that shows it to skins.
    std::map<std::string_view, bool> lastStates;
    PerSide<SwipeDirection> lastSwipes{SwipeDirection::None, SwipeDirection::None};
    PerSide<bool> lastTouchpadClicks;
    bool lastTrigger = false, escapeTaken = false;
    int clickCount = 0;
    double lastClickTime = 0;
};

} // namespace lumora
