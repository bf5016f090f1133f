#pragma once

#include "engine/scene/Input.h"
#include "engine/scene/Object.h"

namespace lumora {

/// The devices of a flat screen, as they were at the start of this frame. An absent device answers false or zero.
/// Positions are pixels from the lower left.
class InputHelper {
public:
    static bool KeyDown(Key key) { return Input::Down(key); }
    static bool KeyHeld(Key key) { return Input::Held(key); }
    static bool KeyUp(Key key) { return Input::Up(key); }
    static bool Ctrl() { return KeyHeld(Key::LeftControl) || KeyHeld(Key::RightControl); }
    static bool Alt() { return KeyHeld(Key::LeftAlt) || KeyHeld(Key::RightAlt); }
    static bool Cmd() { return KeyHeld(Key::LeftCommand) || KeyHeld(Key::RightCommand); }
    static bool CtrlOrCmd() { return Ctrl() || Cmd(); }
    /// Whether a field or a web page gets the letters, so that they are no shortcuts.
    static bool Typing();
    /// Whether this key alone is pressed as a shortcut.
    static bool Shortcut(Key key) { return KeyDown(key) && !Typing() && !CtrlOrCmd() && !Alt(); }
    /// Whether this key is pressed for an object that nobody has to select first, such as a film that is shown alone.
    static bool KeyDownFor(Key key, Object& target);

    static bool MousePresent() { return Input::State().hasMouse; }
    static glm::vec2 MousePosition() { return Input::State().mousePosition; }
    static glm::vec2 MouseDelta() { return Input::State().mouseDelta; }
    /// Notches; up and right are positive.
    static glm::vec2 MouseScroll() { return Input::State().wheel; }
    static bool MouseLeftDown() { return Input::Mouse(MouseButton::Left).down; }
    static bool MouseLeft() { return Input::Mouse(MouseButton::Left).held; }
    static bool MouseLeftUp() { return Input::Mouse(MouseButton::Left).up; }
    static bool MouseRight() { return Input::Mouse(MouseButton::Right).held; }

    static int TouchCount() { return static_cast<int>(Input::State().touches.size()); }
    /// The index is below TouchCount.
    static const Touch& GetTouch(int index) { return Input::State().touches[static_cast<size_t>(index)]; }
    /// For the finger that touched first.
    static bool TouchPressed();
    static bool TouchDown();
    static glm::vec2 TouchPosition();

    static bool GamepadButtonSouthDown() { return Input::State().gamepadSouth.down; }
};

} // namespace lumora
