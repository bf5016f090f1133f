#pragma once

#include "engine/scene/Input.h"

#include <atomic>
#include <map>

union SDL_Event;
struct _SDL_GameController;

namespace lumora {

/// The window's mouse, keys, fingers and gamepads. Reading them also keeps the window responsive.
class WindowInput : public InputSource {
public:
    WindowInput();
    ~WindowInput() override;

    InputState Read() override;
    std::string Clipboard() override;
    void SetClipboard(const std::string& text) override;
    void SetTyping(bool on) override;

    /// Waits until the user touches a device, something is posted, or this many seconds are over.
    void Wait(double seconds);

private:
    void BeginSnapshot();
    /// Whether an event must wait for the next frame. However long a frame takes, every press counts, in its order: a
    /// key, button or finger goes down once in a frame, clicks are seen where they were made, shortcuts with the keys
    /// that were held for them, and the text before Enter is there when Enter comes.
    bool BelongsToNextFrame(const SDL_Event& event);
    bool PressBelongsToNextFrame(const SDL_Event& event) const;
    void Take(const SDL_Event& event);
    void TakeFinger(const SDL_Event& event);
    void TakeWindowEvent(const SDL_Event& event);
    void FindMouse(const SDL_Event& event);
    void ReadGamepad();

    /// Buttons and keys that are held stay so in the next frame.
    InputState state;
    /// What the keys that are down mean, by their places.
    std::map<int, Key> keys;
    /// The system's numbers of the fingers that are down, and ours.
    std::map<int64_t, int> fingers;
    /// Fingers that came and went within one frame: that frame shows their beginning, the next one their end.
    std::vector<int> tapped;
    _SDL_GameController* gamepad = nullptr;
    std::atomic<bool> waiting = false;
    /// A pause has ended early. The next frame covers the pause, without the input that has ended it.
    bool pauseEnds = false;
};

} // namespace lumora
