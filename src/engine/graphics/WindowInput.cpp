#include "engine/graphics/WindowInput.h"

#include "engine/base/Clock.h"
#include "engine/base/Workers.h"
#include "engine/graphics/DesktopLink.h"
#include "engine/graphics/Display.h"
#include "engine/graphics/Renderer.h"

#include <SDL.h>

namespace lumora {

namespace {

// Our key numbers are those of the window library's places: both follow the USB standard.
static_assert(int(Key::A) == SDL_SCANCODE_A && int(Key::Up) == SDL_SCANCODE_UP &&
              int(Key::Menu) == SDL_SCANCODE_APPLICATION && int(Key::RightCommand) == SDL_SCANCODE_RGUI &&
              int(Key::Back) == SDL_SCANCODE_AC_BACK);

/// The sign of a key on an English keyboard, if it is one of those that users know a key by.
SDL_Keycode SignOf(Key key) {
    if (key >= Key::A && key <= Key::Z) return SDLK_a + int(key) - int(Key::A);
    return key == Key::Minus ? SDLK_MINUS : key == Key::Equals ? SDLK_EQUALS : SDLK_UNKNOWN;
}

/// The places with letters, digits and signs, without those of the keypad.
constexpr int firstSign = SDL_SCANCODE_A, lastSign = SDL_SCANCODE_SLASH;

/// Whether the user's keyboard has a key with this sign that needs no Shift.
bool HasKeyFor(SDL_Keycode sign) {
    for (int place = firstSign; place <= lastSign; place++)
        if (SDL_GetKeyFromScancode(SDL_Scancode(place)) == sign) return true;
    return false;
}

/// Letters, - and = go by the sign on the user's own keyboard, and all other keys by their place.
Key KeyOf(const SDL_Keysym& pressed) {
    Key place = Key(pressed.scancode);
    bool latin = HasKeyFor(SDLK_a);
    if (!latin || pressed.scancode > lastSign) return place;
    // The library knows the keys of the digits only as digits. In France, - is on the 6, or in Bépo, which has = behind
    // the digits, on the 8. Where = has no key of its own, it is the 0 with Shift; the library may not know that, but +
    // has one then.
    bool alone = !(pressed.mod & (KMOD_SHIFT | KMOD_CTRL | KMOD_ALT | KMOD_GUI));
    Key minus = SDL_GetKeyFromScancode(SDL_SCANCODE_MINUS) == SDLK_EQUALS ? Key::Digit8 : Key::Digit6;
    if (place == minus && alone && !HasKeyFor(SDLK_MINUS)) return Key::Minus;
    bool equalsOnZero = HasKeyFor(SDLK_PLUS) || !HasKeyFor(SDLK_EQUALS);
    if (place == Key::Digit0 && pressed.mod & KMOD_SHIFT && equalsOnZero) return Key::Equals;

    SDL_Keycode sign = SDL_GetKeyFromScancode(pressed.scancode);
    if (sign >= SDLK_a && sign <= SDLK_z) return Key(int(Key::A) + sign - SDLK_a);
    if (sign == SDLK_MINUS) return Key::Minus;
    if (sign == SDLK_EQUALS || sign == SDLK_PLUS) return Key::Equals; // one key in English
    return SignOf(place) && HasKeyFor(SignOf(place)) ? Key::None : place;
}

void Change(ButtonState& button, bool held) {
    if (button.held == held) return;
    button.held = held;
    (held ? button.down : button.up) = true;
}

void NextFrame(ButtonState& button) { button.down = button.up = false; }

/// From the window's points, counted from the top, to pixels from the lower left.
glm::vec2 ToPixels(int x, int y) {
    float scale = Display::PixelsPerPoint();
    return {x * scale, Display::Size().y - (y + 1) * scale};
}

/// The stick's position, with the small values of a stick at rest taken as zero.
glm::vec2 Stick(SDL_GameController* gamepad, SDL_GameControllerAxis x, SDL_GameControllerAxis y) {
    glm::vec2 value(SDL_GameControllerGetAxis(gamepad, x), -SDL_GameControllerGetAxis(gamepad, y));
    value /= 32767.0f;
    float length = glm::length(value), rest = 0.15f;
    return length <= rest ? glm::vec2(0) : value / length * std::min(1.0f, (length - rest) / (1 - rest));
}

using Keys = decltype(InputState::keysDown);

Keys Between(Key first, Key last) {
    Keys keys;
    for (int key = int(first); key <= int(last); key++) keys.set(size_t(key));
    return keys;
}

bool Contains(const Keys& keys, Key key) { return size_t(key) < keys.size() && keys[size_t(key)]; }

const Keys modifiers = Between(Key::LeftControl, Key::RightCommand);
/// Letters, digits and signs. None stands for those that no shortcut uses.
const Keys signs = Between(Key::None, Key::Digit0) | Between(Key::Space, Key::Slash) |
                   Between(Key::KeypadDivide, Key::KeypadPlus) | Between(Key::Keypad1, Key::KeypadPeriod);
/// What these do depends on what was pressed and typed before them.
const Keys commands = ~(modifiers | signs);

ButtonState* FindButton(InputState& state, int number) {
    switch (number) {
    case SDL_BUTTON_LEFT: return &state.mouseButtons[int(MouseButton::Left)];
    case SDL_BUTTON_RIGHT: return &state.mouseButtons[int(MouseButton::Right)];
    case SDL_BUTTON_MIDDLE: return &state.mouseButtons[int(MouseButton::Middle)];
    default: return nullptr;
    }
}

ButtonState* FindGamepadButton(InputState& state, int number) {
    return number == SDL_CONTROLLER_BUTTON_A   ? &state.gamepadSouth
           : number == SDL_CONTROLLER_BUTTON_B ? &state.gamepadEast
                                               : nullptr;
}

} // namespace

WindowInput::WindowInput() {
    state.hasMouse = true;
    state.mouseInside = SDL_GetMouseFocus() != nullptr;
    state.focused = SDL_GetKeyboardFocus() != nullptr;
    int x, y;
    SDL_GetMouseState(&x, &y);
    state.mousePosition = ToPixels(x, y);
    OnPosting([this] {
        SDL_Event event{.type = SDL_USEREVENT};
        if (waiting.exchange(false)) SDL_PushEvent(&event);
    });
}

WindowInput::~WindowInput() {
    OnPosting(nullptr);
    if (gamepad && SDL_WasInit(SDL_INIT_GAMECONTROLLER)) SDL_GameControllerClose(gamepad);
}

InputState WindowInput::Read() {
    BeginSnapshot();
    if (Display::Gone()) {
        state.quitAsked = true;
        return state;
    }
    if (std::exchange(pauseEnds, false)) return state;
    SDL_PumpEvents();
    SDL_Event event;
    auto next = [&event](SDL_eventaction action) {
        return SDL_PeepEvents(&event, 1, action, SDL_FIRSTEVENT, SDL_LASTEVENT) > 0;
    };
    while (next(SDL_PEEKEVENT) && !BelongsToNextFrame(event) && next(SDL_GETEVENT)) Take(event);
    ReadGamepad();
    return state;
}

void WindowInput::Wait(double seconds) {
    constexpr double usualFrame = 1.0 / 60;
    // While it waits, the window library would check a gamepad a thousand times a second. So wait without it, for one
    // frame.
    if (gamepad) return void(WaitForPosted(usualFrame));
    double start = Time::Real();
    waiting = true;
    bool ended = !WaitForPosted(0) && SDL_WaitEventTimeout(nullptr, int(std::ceil(seconds * 1000))) == 1;
    waiting = false;
    // A key that ends the pause was not held during the pause. Without this flag, the view would turn by the pause's
    // length.
    pauseEnds = ended && Time::Real() - start > usualFrame;
}

void WindowInput::BeginSnapshot() {
    state.keysDown.reset();
    state.keysUp.reset();
    state.typed.clear();
    state.dropped.clear();
    state.mouseDelta = state.wheel = {0, 0};
    for (ButtonState& button : state.mouseButtons) NextFrame(button);
    NextFrame(state.gamepadSouth);
    NextFrame(state.gamepadEast);
    std::erase_if(state.touches, [](const Touch& touch) { return touch.phase >= Touch::Phase::Ended; });
    for (Touch& touch : state.touches) {
        bool over = std::find(tapped.begin(), tapped.end(), touch.id) != tapped.end();
        touch.phase = over ? Touch::Phase::Ended : Touch::Phase::Stationary;
        touch.delta = {0, 0};
    }
    tapped.clear();
    state.quitAsked = false;
}

bool WindowInput::BelongsToNextFrame(const SDL_Event& event) {
    auto isDown = [](const ButtonState* button) { return button && button->down; };
    switch (event.type) {
    case SDL_MOUSEMOTION:
        return std::ranges::any_of(state.mouseButtons, [](auto& button) { return button.down || button.up; });
    case SDL_MOUSEBUTTONDOWN: return isDown(FindButton(state, event.button.button));
    case SDL_CONTROLLERBUTTONDOWN: return isDown(FindGamepadButton(state, event.cbutton.button));
    case SDL_FINGERDOWN:
        // So a finger that taps twice keeps its number.
        return !tapped.empty() || std::ranges::count(state.touches, Touch::Phase::Ended, &Touch::phase) > 0;
    case SDL_FINGERMOTION: {
        auto known = fingers.find(event.tfinger.fingerId);
        return known != fingers.end() && std::ranges::any_of(state.touches, [&](const Touch& touch) {
                   return touch.id == known->second && touch.phase == Touch::Phase::Began;
               });
    }
    case SDL_TEXTINPUT: return (state.keysDown & commands).any();
    case SDL_KEYDOWN: return PressBelongsToNextFrame(event);
    case SDL_KEYUP: return Contains(modifiers, Key(event.key.keysym.scancode)) && state.keysDown.any();
    default: return false;
    }
}

bool WindowInput::PressBelongsToNextFrame(const SDL_Event& event) const {
    if (keys.contains(event.key.keysym.scancode)) return false; // the system repeats it
    Key key = KeyOf(event.key.keysym);
    bool again = key != Key::None && (Contains(state.keysDown, key) || Contains(state.keysUp, key));
    if (again || (state.keysDown & commands).any()) return true;
    return !Contains(signs, key) && ((state.keysDown & signs).any() || !state.typed.empty());
}

void WindowInput::Take(const SDL_Event& event) {
    switch (event.type) {
    case SDL_QUIT: state.quitAsked = true; break;
    case SDL_WINDOWEVENT: TakeWindowEvent(event); break;
    case SDL_KEYDOWN:
    case SDL_KEYUP: {
        // What a key means is decided when it goes down: the layout may change before it comes up.
        int place = event.key.keysym.scancode;
        bool held = event.type == SDL_KEYDOWN;
        if (held == keys.contains(place)) break;
        if (held) keys[place] = KeyOf(event.key.keysym);
        auto key = size_t(held ? keys[place] : keys.extract(place).mapped());
        if (key >= state.keysHeld.size()) break;
        state.keysHeld[key] = held;
        (held ? state.keysDown : state.keysUp)[key] = true;
        break;
    }
    case SDL_TEXTINPUT: state.typed += event.text.text; break;
    case SDL_DROPFILE:
    case SDL_DROPTEXT:
        if (event.drop.file) state.dropped = event.drop.file;
        SDL_free(event.drop.file);
        break;
    case SDL_MOUSEMOTION: {
        glm::vec2 position = ToPixels(event.motion.x, event.motion.y);
        state.mouseDelta += position - state.mousePosition;
        state.mousePosition = position;
        break;
    }
    case SDL_MOUSEWHEEL: state.wheel += glm::vec2(event.wheel.preciseX, event.wheel.preciseY); break;
    case SDL_MOUSEBUTTONDOWN:
    case SDL_MOUSEBUTTONUP:
        if (auto* button = FindButton(state, event.button.button)) Change(*button, event.type == SDL_MOUSEBUTTONDOWN);
        break;
    case SDL_FINGERDOWN:
    case SDL_FINGERMOTION:
    case SDL_FINGERUP: TakeFinger(event); break;
    case SDL_CONTROLLERDEVICEADDED:
        if (!gamepad) gamepad = SDL_GameControllerOpen(event.cdevice.which);
        break;
    case SDL_CONTROLLERBUTTONDOWN:
    case SDL_CONTROLLERBUTTONUP:
        if (auto* button = FindGamepadButton(state, event.cbutton.button))
            Change(*button, event.type == SDL_CONTROLLERBUTTONDOWN);
        break;
    default: break;
    }
}

void WindowInput::TakeWindowEvent(const SDL_Event& event) {
    switch (event.window.event) {
    case SDL_WINDOWEVENT_MOVED: FindMouse(event); break;
    case SDL_WINDOWEVENT_SIZE_CHANGED:
        Display::SizeChanged();
        FindMouse(event);
        break;
    case SDL_WINDOWEVENT_EXPOSED: Renderer::Forget(); break;
    case SDL_WINDOWEVENT_ENTER: state.mouseInside = true; break;
    case SDL_WINDOWEVENT_LEAVE: state.mouseInside = false; break;
    case SDL_WINDOWEVENT_FOCUS_GAINED: state.focused = true; break;
    case SDL_WINDOWEVENT_FOCUS_LOST: state.focused = false; break;
    default: break;
    }
}

/// Asks where the mouse is: the system reports a mouse that moves, but not a window that moves beneath it.
void WindowInput::FindMouse(const SDL_Event& event) {
    glm::ivec2 place = DesktopLink::FindMouse(SDL_GetWindowFromID(event.window.windowID));
    state.mousePosition = ToPixels(place.x, place.y);
}

void WindowInput::TakeFinger(const SDL_Event& event) {
    state.hasTouch = true;
    const SDL_TouchFingerEvent& finger = event.tfinger;
    glm::vec2 position = glm::vec2(finger.x, 1 - finger.y) * glm::vec2(Display::Size());
    if (event.type == SDL_FINGERDOWN) {
        int id = 0;
        while (std::any_of(state.touches.begin(), state.touches.end(), [id](auto& touch) { return touch.id == id; }))
            id++;
        fingers[finger.fingerId] = id;
        state.touches.push_back({id, Touch::Phase::Began, position, {0, 0}});
        return;
    }
    auto known = fingers.find(finger.fingerId);
    if (known == fingers.end()) return;
    for (Touch& touch : state.touches) {
        if (touch.id != known->second) continue;
        touch.delta += position - touch.position;
        touch.position = position;
        if (touch.phase == Touch::Phase::Began) {
            if (event.type == SDL_FINGERUP) tapped.push_back(touch.id);
        } else {
            touch.phase = event.type == SDL_FINGERUP ? Touch::Phase::Ended : Touch::Phase::Moved;
        }
    }
    if (event.type == SDL_FINGERUP) fingers.erase(known);
}

void WindowInput::ReadGamepad() {
    if (gamepad && !SDL_GameControllerGetAttached(gamepad)) {
        SDL_GameControllerClose(gamepad);
        gamepad = nullptr;
    }
    state.hasGamepad = gamepad != nullptr;
    state.gamepadLeftStick = state.gamepadRightStick = {0, 0};
    if (!gamepad) return;
    state.gamepadLeftStick = Stick(gamepad, SDL_CONTROLLER_AXIS_LEFTX, SDL_CONTROLLER_AXIS_LEFTY);
    state.gamepadRightStick = Stick(gamepad, SDL_CONTROLLER_AXIS_RIGHTX, SDL_CONTROLLER_AXIS_RIGHTY);
}

// What ends with the program may still call these when the desktop has gone away.

std::string WindowInput::Clipboard() {
    if (Display::Gone()) return {};
    std::unique_ptr<char, decltype(&SDL_free)> text(SDL_GetClipboardText(), SDL_free);
    return text ? text.get() : "";
}

void WindowInput::SetClipboard(const std::string& text) {
    if (!Display::Gone()) SDL_SetClipboardText(text.c_str());
}

void WindowInput::SetTyping(bool on) {
    if (Display::Gone()) return;
    if (!on) return SDL_StopTextInput();
    SDL_StartTextInput();
    // An input method shows its window here: the user has just pressed the field, or what has opened it.
    constexpr int lineHeight = 24;
    SDL_Rect pressed{0, 0, 1, lineHeight};
    SDL_GetMouseState(&pressed.x, &pressed.y);
    SDL_SetTextInputRect(&pressed);
}

} // namespace lumora
