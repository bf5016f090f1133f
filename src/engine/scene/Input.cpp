/*
 * Keeps one snapshot of the devices and answers every query from it until BeginFrame reads the
 * next one from the source. ScriptedInput is a source that gathers calls in `next`. Its Read hands
 * out a copy, then clears what belongs to one frame, while held keys, buttons and positions stay.
 */
#include "engine/scene/Input.h"

#include <algorithm>
#include <utility>

namespace lumora {

namespace {

// Used until a source is set and after SetSource(null), so the source pointer can be followed
// without a check.
class NoDevices : public InputSource {
public:
    InputState Read() override { return {}; }
};

struct Devices {
    std::shared_ptr<InputSource> source = std::make_shared<NoDevices>();
    InputState state;
};
Devices& Current() {
    static Devices devices;
    return devices;
}

// Pressing a held button is no new press. Press, Release and Press between two reads leave held,
// down and up all true.
void Press(ButtonState& button) {
    button.down |= !button.held;
    button.held = true;
}

void Release(ButtonState& button) {
    button.up |= button.held;
    button.held = false;
}

void EndEdges(ButtonState& button) { button.down = button.up = false; }

} // namespace

const InputState& Input::State() { return Current().state; }
/// Also for a key that was pressed and let go between two frames.
bool Input::Held(Key key) { return State().keysHeld[static_cast<int>(key)] || Down(key); }
bool Input::Down(Key key) { return State().keysDown[static_cast<int>(key)]; }
bool Input::Up(Key key) { return State().keysUp[static_cast<int>(key)]; }
const ButtonState& Input::Mouse(MouseButton button) { return State().mouseButtons[static_cast<int>(button)]; }
InputSource& Input::Source() { return *Current().source; }

void Input::SetSource(std::shared_ptr<InputSource> source) {
    // Clears the snapshot as well, so that nothing stays held from the old source.
    Current() = {};
    if (source) Current().source = std::move(source);
}

void Input::BeginFrame() { Current().state = Current().source->Read(); }

void ScriptedInput::MoveMouse(glm::vec2 position) {
    // Without a mouse so far there is no earlier position to measure from. Later moves add up:
    // from x 10 to 15 and back to 12 gives 5 - 3 = 2.
    if (next.hasMouse) next.mouseDelta += position - next.mousePosition;
    next.hasMouse = next.mouseInside = true;
    next.mousePosition = position;
}

void ScriptedInput::Press(MouseButton button) {
    next.hasMouse = true;
    lumora::Press(next.mouseButtons[static_cast<int>(button)]);
}

void ScriptedInput::Release(MouseButton button) { lumora::Release(next.mouseButtons[static_cast<int>(button)]); }

void ScriptedInput::Wheel(float notches) { next.wheel.y += notches; }

void ScriptedInput::Press(Key key) {
    auto index = static_cast<size_t>(key);
    if (!next.keysHeld[index]) next.keysDown.set(index);
    next.keysHeld.set(index);
}

void ScriptedInput::Release(Key key) {
    auto index = static_cast<size_t>(key);
    if (next.keysHeld[index]) next.keysUp.set(index);
    next.keysHeld.reset(index);
}

void ScriptedInput::Type(std::string text) { next.typed += text; }

// The pointer leads into the vector and holds only until a touch is added or removed.
Touch* ScriptedInput::FindTouch(int id) {
    auto touch = std::ranges::find(next.touches, id, &Touch::id);
    return touch == next.touches.end() ? nullptr : &*touch;
}

void ScriptedInput::TouchDown(int id, glm::vec2 position) {
    next.hasTouch = true;
    next.touches.push_back({id, Touch::Phase::Began, position});
}

void ScriptedInput::TouchMove(int id, glm::vec2 position) {
    Touch* touch = FindTouch(id);
    if (!touch) return;
    touch->delta += position - touch->position;
    touch->position = position;
    // A touch that has just begun stays Began though it moves; its delta alone tells of the move.
    if (touch->phase == Touch::Phase::Stationary) touch->phase = Touch::Phase::Moved;
}

void ScriptedInput::TouchUp(int id) {
    Touch* touch = FindTouch(id);
    if (!touch) return;
    if (touch->phase == Touch::Phase::Began)
        endedEarly.push_back(id);
    else
        touch->phase = Touch::Phase::Ended;
}

InputState ScriptedInput::Read() {
    InputState read = next;
    next.keysDown.reset();
    next.keysUp.reset();
    next.typed.clear();
    next.dropped.clear();
    next.mouseDelta = next.wheel = {0, 0};
    for (ButtonState& button : next.mouseButtons) EndEdges(button);
    for (ButtonState* button : {&next.pen, &next.gamepadSouth, &next.gamepadEast}) EndEdges(*button);
    next.quitAsked = false;
    // Goes by the order of the phases: Ended and Cancelled come last. It has to run before the
    // loop, which would turn touches already reported as ended back into Stationary ones.
    std::erase_if(next.touches, [](const Touch& touch) { return touch.phase >= Touch::Phase::Ended; });
    for (Touch& touch : next.touches) {
        // For TouchDown and TouchUp before the same Read, that Read gives Began, the next one
        // Ended, and the third no longer has the touch.
        bool ended = std::erase(endedEarly, touch.id) > 0;
        touch.phase = ended ? Touch::Phase::Ended : Touch::Phase::Stationary;
        touch.delta = {0, 0};
    }
    return read;
}

} // namespace lumora
