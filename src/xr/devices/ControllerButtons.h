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

    /// Before a field that is typed into has let go of the escape key.
    static constexpr int updateOrder = -100;
    void Awake() override;
    void Start() override;
    void Update() override;

    /// Back: the Escape key was let go, or a phone's or gamepad's back control.
    static inline Event<> escapeButtonPress;
    /// A click that met nothing.
    static inline Event<> emptyButtonPress;
    /// A and X; B and Y. While a guide leads, the second and the menu button wait.
    static inline Event<> primaryButtonPress, secondaryButtonPress, menuButtonPress, gripButtonPress;

    /// A stick was pushed aside, or an arrow key let go.
    static inline Event<> swipeLeft, swipeRight, swipeUp, swipeDown;
    /// The same with its direction, and None when the stick is back in the middle.
    static inline Event<SwipeDirection> swipeEvent;
    /// Replaces the swipes on headsets whose touchpad is pressed instead; None is its middle.
    static inline Event<SwipeDirection> clickEvent;
    static bool UsesTouchpadClicks();
    /// The stick that is pushed furthest now.
    static inline glm::vec2 PrimaryAxis{0};

    /// Two or three quick clicks of a trigger, the mouse or a finger; told when no further one has come.
    static inline Event<> onDoubleClick, onTripleClick;

    static inline Event<> headsetWornEvent, headsetRemovedEvent;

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
    static bool IsButtonAllowed();
    static void HeadsetWorn(bool worn);

    /// Buttons by the variable that shows them.
    std::map<std::string_view, bool> lastStates;
    PerSide<SwipeDirection> lastSwipes{SwipeDirection::None, SwipeDirection::None};
    PerSide<bool> lastTouchpadClicks;
    bool lastTrigger = false, escapeTaken = false;
    int clickCount = 0;
    double lastClickTime = 0;
};

} // namespace lumora
