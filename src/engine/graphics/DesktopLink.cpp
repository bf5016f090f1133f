#include "engine/graphics/DesktopLink.h"

#include "engine/base/Clock.h"
#include "engine/base/Texts.h"

#include <SDL.h>
#include <SDL_syswm.h>
#include <wayland-client.h>

#include <atomic>
#include <cerrno>
#include <chrono>
#include <cstdlib>

#include <poll.h>
#include <sys/eventfd.h>
#include <unistd.h>

namespace lumora {

/// Waits until the connection breaks or the window closes. A broken connection leaves the program this time to end in
/// order: a driver may hold the main thread for ever.
static void Watch(int connection, int closing) {
    constexpr std::chrono::milliseconds longestEnd{1800};
    pollfd watched[] = {{connection, POLLRDHUP, 0}, {closing, POLLIN, 0}};
    while (poll(watched, 2, -1) < 0 && errno == EINTR) {
    }
    if (watched[1].revents) return;
    std::this_thread::sleep_for(longestEnd);
    std::_Exit(EXIT_FAILURE);
}

float DesktopLink::TextScale() {
    constexpr float usual = 96, most = 4;
    if (std::string_view(SDL_GetCurrentVideoDriver()) != "x11") return 1;
    ::Display* display = XOpenDisplay(nullptr);
    if (!display) return 1;
    const char* dots = XGetDefault(display, "Xft", "dpi");
    float scale = std::clamp(float(dots ? ReadNumber(dots).value_or(usual) : usual) / usual, 1.0f, most);
    XCloseDisplay(display);
    return scale;
}

/// Of an unknown kind where there is no window system.
static SDL_SysWMinfo SystemOf(SDL_Window* window) {
    SDL_SysWMinfo system{};
    SDL_VERSION(&system.version);
    SDL_GetWindowWMInfo(window, &system);
    return system;
}

glm::ivec2 DesktopLink::FindMouse(SDL_Window* window) {
    glm::ivec2 place;
    SDL_GetMouseState(&place.x, &place.y);
    if (SDL_SysWMinfo system = SystemOf(window); system.subsystem == SDL_SYSWM_X11) {
        ::Window root, child;
        unsigned buttons;
        int x, y;
        XQueryPointer(system.info.x11.display, system.info.x11.window, &root, &child, &x, &y, &place.x, &place.y,
                      &buttons);
    }
    return place;
}

/// On while the window is being closed.
static std::atomic<bool> ending = false;

/// Xlib calls this when the connection breaks, and then returns from the function that was asked. Whoever closes the
/// window would ask again for ever, and has nothing else left to do.
static void ConnectionBroke(::Display*, void*) {
    if (ending) std::_Exit(EXIT_FAILURE);
}

DesktopLink::DesktopLink(SDL_Window* window) {
    ending = false;
    SDL_SysWMinfo system = SystemOf(window);
    if (system.subsystem == SDL_SYSWM_X11) {
        connection = XConnectionNumber(system.info.x11.display);
        // Otherwise Xlib would end the program from inside one of its functions: each of these handlers does so.
        XSetIOErrorHandler([](::Display*) { return 0; });
        XSetIOErrorExitHandler(system.info.x11.display, ConnectionBroke, nullptr);
    }
    if (system.subsystem == SDL_SYSWM_WAYLAND) {
        connection = wl_display_get_fd(system.info.wl.display);
        surface = system.info.wl.surface;
    }
    if (connection < 0) return;
    closing = eventfd(0, EFD_CLOEXEC);
    watch = std::thread(Watch, connection, closing);
}

DesktopLink::~DesktopLink() {
    ending = true;
    if (!watch.joinable()) return;
    if (Broken()) {
        watch.detach();
        return;
    }
    if (waiting) wl_callback_destroy(waiting);
    eventfd_write(closing, 1);
    watch.join();
    close(closing);
}

void DesktopLink::BeginPicture() {
    if (!surface || waiting) return;
    static const wl_callback_listener taken{[](void* link, wl_callback* callback, uint32_t) {
        wl_callback_destroy(callback);
        static_cast<DesktopLink*>(link)->waiting = nullptr;
    }};
    waiting = wl_surface_frame(surface);
    wl_callback_add_listener(waiting, &taken, this);
    waitingSince = Time::Real();
}

bool DesktopLink::TakesPictures() const {
    constexpr double longestWait = 0.5;
    return !waiting || Time::Real() - waitingSince < longestWait;
}

bool DesktopLink::Broken() const {
    pollfd asked{connection, POLLRDHUP, 0};
    return connection >= 0 && poll(&asked, 1, 0) == 1;
}

} // namespace lumora
