#pragma once

#include "engine/base/Event.h"
#include "engine/base/Maths.h"

#include <bitset>
#include <memory>
#include <string>
#include <vector>

namespace lumora {

/// Letters, Minus and Equals are those of the user's layout; all others go by their place. The numbers are USB's.
enum class Key : int {
    None = 0,
    A = 4,
    B,
    C,
    D,
    E,
    F,
    G,
    H,
    I,
    J,
    K,
    L,
    M,
    N,
    O,
    P,
    Q,
    R,
    S,
    T,
    U,
    V,
    W,
    X,
    Y,
    Z,
    Digit1 = 30,
    Digit2,
    Digit3,
    Digit4,
    Digit5,
    Digit6,
    Digit7,
    Digit8,
    Digit9,
    Digit0,
    Enter = 40,
    Escape,
    Backspace,
    Tab,
    Space,
    Minus,
    Equals,
    LeftBracket,
    RightBracket,
    Backslash,
    Semicolon = 51,
    Apostrophe,
    Grave,
    Comma,
    Period,
    Slash,
    CapsLock,
    F1,
    F2,
    F3,
    F4,
    F5,
    F6,
    F7,
    F8,
    F9,
    F10,
    F11,
    F12,
    Insert = 73,
    Home,
    PageUp,
    Delete,
    End,
    PageDown,
    Right,
    Left,
    Down,
    Up,
    KeypadDivide = 84,
    KeypadMultiply,
    KeypadMinus,
    KeypadPlus,
    KeypadEnter,
    Keypad1 = 89,
    Keypad2,
    Keypad3,
    Keypad4,
    Keypad5,
    Keypad6,
    Keypad7,
    Keypad8,
    Keypad9,
    Keypad0,
    KeypadPeriod,
    Menu = 101,
    LeftControl = 224,
    LeftShift,
    LeftAlt,
    LeftCommand,
    RightControl,
    RightShift,
    RightAlt,
    RightCommand,
    Back = 270
};

enum class MouseButton { Left, Right, Middle };

/// `down` and `up` are true in one frame only; a quick tap gives both in the same frame.
struct ButtonState {
    bool held = false, down = false, up = false;
};

struct Touch {
    enum class Phase { Began, Moved, Stationary, Ended, Cancelled };
    int id = 0;
    Phase phase = Phase::Began;
    glm::vec2 position{0}, delta{0};
};

/// The state of all devices at the start of a frame. Positions are pixels from the lower left.
struct InputState {
    std::bitset<512> keysHeld, keysDown, keysUp;
    /// The text that was typed, in any script.
    std::string typed;
    /// A file, folder or text that was dropped onto the window; of several, the last one.
    std::string dropped;

    bool hasMouse = false, mouseInside = false;
    glm::vec2 mousePosition{0}, mouseDelta{0};
    /// Notches; up and right are positive.
    glm::vec2 wheel{0};
    ButtonState mouseButtons[3];

    bool hasTouch = false;
    std::vector<Touch> touches;

    bool hasPen = false;
    ButtonState pen;
    glm::vec2 penPosition{0};

    bool hasGamepad = false;
    ButtonState gamepadSouth, gamepadEast;
    glm::vec2 gamepadLeftStick{0}, gamepadRightStick{0};

    bool focused = true;
    bool quitAsked = false;
};

/// Gives one snapshot of the devices a frame: those of the window, or a script's in tests.
class InputSource {
public:
    virtual ~InputSource() = default;
    virtual InputState Read() = 0;
    virtual std::string Clipboard() { return {}; }
    virtual void SetClipboard(const std::string&) {}
    /// Typed text arrives only while this is on.
    virtual void SetTyping(bool) {}
};

/// The devices, as they were at the start of this frame. A device that is absent answers false or zero.
class Input {
public:
    static const InputState& State();
    static bool Held(Key key);
    static bool Down(Key key);
    static bool Up(Key key);
    static const ButtonState& Mouse(MouseButton button);

    static InputSource& Source();
    /// Null: no devices at all.
    static void SetSource(std::shared_ptr<InputSource> source);
    /// Called by the world at the start of each frame.
    static void BeginFrame();
};

/// Devices moved by a test or by a script. Everything is given to the next frame.
class ScriptedInput : public InputSource {
public:
    void MoveMouse(glm::vec2 position);
    void Press(MouseButton button = MouseButton::Left);
    void Release(MouseButton button = MouseButton::Left);
    void Wheel(float notches);
    void Press(Key key);
    void Release(Key key);
    void Type(std::string text);
    void TouchDown(int id, glm::vec2 position);
    void TouchMove(int id, glm::vec2 position);
    void TouchUp(int id);
    /// The rest of the next frame's devices: pen, gamepad, focus.
    InputState& Next() { return next; }

    InputState Read() override;
    std::string Clipboard() override { return clipboard; }
    void SetClipboard(const std::string& text) override { clipboard = text; }

private:
    Touch* FindTouch(int id);
    InputState next;
    /// Touches that ended in the frame in which they began: their end is reported a frame later.
    std::vector<int> endedEarly;
    std::string clipboard;
};

} // namespace lumora
