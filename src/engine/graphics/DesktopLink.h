#pragma once

#include "engine/base/Maths.h"

#include <thread>

struct SDL_Window;
struct wl_callback;
struct wl_surface;

namespace lumora {

/// A window's connection to its desktop. It breaks at a log-out, and when the desktop's server starts anew. After that,
/// some calls of the window library and of drivers never return.
class DesktopLink {
public:
    /// How much larger than usual texts should be, on a desktop that leaves this to the programs.
    static float TextScale();
    /// Where the mouse is now, in the window library's points from the window's upper left. The library itself knows
    /// only the last movement that it was told of.
    static glm::ivec2 FindMouse(SDL_Window* window);
    explicit DesktopLink(SDL_Window* window);
    ~DesktopLink();
    /// After this, nothing may be asked of the window any more. The program ends soon: if it can't do so by itself, the
    /// link ends it.
    bool Broken() const;

    /// Call this before each new picture.
    void BeginPicture();
    /// Whether the desktop has taken the last picture, or still may. Wayland takes none of a window that nobody sees,
    /// and has no other sign of that.
    bool TakesPictures() const;

private:
    int connection = -1, closing = -1;
    std::thread watch;
    wl_surface* surface = nullptr;
    /// Ends when the desktop takes the picture.
    wl_callback* waiting = nullptr;
    double waitingSince = 0;
};

} // namespace lumora
