#include "engine/graphics/DesktopLink.h"

#include <SDL.h>
#include <SDL_syswm.h>
#include <wayland-client-core.h>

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

/// Of an unknown kind where there is no window system.
static SDL_SysWMinfo SystemOf(SDL_Window* window) {
    SDL_SysWMinfo system{};
    SDL_VERSION(&system.version);
    SDL_GetWindowWMInfo(window, &system);
    return system;
}

DesktopLink::DesktopLink(SDL_Window* window) {
    SDL_SysWMinfo system = SystemOf(window);
    if (system.subsystem == SDL_SYSWM_X11) {
        connection = XConnectionNumber(system.info.x11.display);
        // Otherwise Xlib would end the program from inside one of its functions.
        XSetIOErrorExitHandler(
            system.info.x11.display, [](::Display*, void*) {}, nullptr);
    }
    if (system.subsystem == SDL_SYSWM_WAYLAND) connection = wl_display_get_fd(system.info.wl.display);
    if (connection < 0) return;
    closing = eventfd(0, EFD_CLOEXEC);
    watch = std::thread(Watch, connection, closing);
}

DesktopLink::~DesktopLink() {
    if (!watch.joinable()) return;
    if (Broken()) {
        watch.detach();
        return;
    }
    eventfd_write(closing, 1);
    watch.join();
    close(closing);
}

bool DesktopLink::Broken() const {
    pollfd asked{connection, POLLRDHUP, 0};
    return connection >= 0 && poll(&asked, 1, 0) == 1;
}

} // namespace lumora
