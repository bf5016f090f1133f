#include "engine/base/System.h"
#include "engine/graphics/DesktopLink.h"
#include "engine/graphics/Surface.h"

#include <GLES3/gl3.h>
#include <SDL.h>
#include <glib.h>

#include <cstdlib>

namespace lumora {

/// Without this, newer drivers complain on the terminal of every machine that has no graphics card. Set before there
/// are threads.
[[maybe_unused]] static const int driversQuiet = setenv("EGL_LOG_LEVEL", "fatal", false);

/// Mesa's drivers map a cache file with holes into memory. On a full disk, writing to one of them would end the
/// program.
[[maybe_unused]] static const int driversCache = [] {
    constexpr int64_t room = 10; // megabytes
    bool isFull = System::FreeMegabytes(g_get_user_cache_dir()).value_or(room) < room;
    return isFull ? setenv("MESA_SHADER_CACHE_DISABLE", "true", false) : 0;
}();

namespace {

/// The program's window.
class WindowSurface : public Surface {
public:
    explicit WindowSurface(const Display::Options& options) {
        if (!StartWindowSystem()) Fail("There is no display to open a window on");
        SDL_InitSubSystem(SDL_INIT_GAMECONTROLLER);
        try {
            OpenWindow(options);
        } catch (...) {
            End();
            throw;
        }
        SDL_StopTextInput();
    }
    ~WindowSurface() override { End(); }

    glm::ivec2 Size() const override {
        glm::ivec2 size;
        SDL_GL_GetDrawableSize(window, &size.x, &size.y);
        return size;
    }
    /// Gives the window this size, or this shape as large as the desktop has room for, and moves it wholly onto the
    /// screen.
    void Resize(glm::ivec2 size) override {
        SDL_PumpEvents(); // a new window does not know the width of its borders yet
        glm::vec2 units = glm::vec2(size) / PixelsPerPoint();
        SDL_Rect desktop;
        if (SDL_GetDisplayUsableBounds(std::max(0, SDL_GetWindowDisplayIndex(window)), &desktop) == 0) {
            int top = 0, left = 0, bottom = 0, right = 0;
            SDL_GetWindowBordersSize(window, &top, &left, &bottom, &right);
            // A desktop that tells no places doesn't tell either what its bars and the title take.
            if (!Position()) top = 80;
            glm::vec2 corner(desktop.x + left, desktop.y + top),
                room = glm::vec2(desktop.x + desktop.w - right, desktop.y + desktop.h - bottom) - corner;
            // On a screen of another shape, such as an upright one, most of it would stay empty.
            bool turned = (units.x < units.y) != (room.x < room.y);
            units = turned ? glm::min(units, room) : units * std::min({1.0f, room.x / units.x, room.y / units.y});
            // Only real changes are asked for: each call waits for the desktop's answer, which does not come when
            // nothing changes.
            if (auto now = Position()) MoveTo(glm::clamp(glm::vec2(*now), corner, corner + room - units));
        }
        units = glm::round(units);
        if (glm::vec2(Size()) / PixelsPerPoint() != units) SDL_SetWindowSize(window, int(units.x), int(units.y));
    }
    void Present() override {
        desktop->BeginPicture();
        SDL_GL_SwapWindow(window);
        // For some Wayland desktops, a window fills the screen until it shows a picture of its other size.
        if (std::exchange(comesBackMaximised, false)) SDL_MaximizeWindow(window);
    }
    void SetVerticalSync(bool on) override {
        if (std::exchange(verticalSync, on) != on) SDL_GL_SetSwapInterval(on);
    }

    float RefreshRate() const override {
        SDL_DisplayMode mode;
        bool known = SDL_GetCurrentDisplayMode(std::max(0, SDL_GetWindowDisplayIndex(window)), &mode) == 0;
        return known && mode.refresh_rate > 0 ? float(mode.refresh_rate) : 60;
    }
    std::optional<glm::ivec2> Position() const override {
        // For the library, a window that was opened in full screen stays at the screen's corner, wherever it is put.
        bool isUnknown = SDL_GetWindowFlags(window) & SDL_WINDOW_FULLSCREEN;
        if (isUnknown || std::string_view(SDL_GetCurrentVideoDriver()) == "wayland") return {};
        glm::ivec2 position;
        SDL_GetWindowPosition(window, &position.x, &position.y);
        return position;
    }
    bool Gone() const override { return desktop && desktop->Broken(); }
    bool Seen() const override {
        return !(SDL_GetWindowFlags(window) & (SDL_WINDOW_MINIMIZED | SDL_WINDOW_HIDDEN)) && desktop->TakesPictures();
    }
    bool Maximised() const override {
        uint32_t flags = SDL_GetWindowFlags(window);
        return flags & SDL_WINDOW_MAXIMIZED || comesBackMaximised || (flags & SDL_WINDOW_FULLSCREEN && wasMaximised);
    }
    bool FillsScreen() const override {
        // The desktop does this, and under X the library doesn't hear of it.
        SDL_Rect screen;
        glm::ivec2 size;
        SDL_GetWindowSize(window, &size.x, &size.y);
        if (SDL_GetDisplayBounds(std::max(0, SDL_GetWindowDisplayIndex(window)), &screen) != 0) return false;
        // A window with a title can be as large as the screen, and hang over its edge.
        glm::ivec2 corner(screen.x, screen.y);
        return size == glm::ivec2(screen.w, screen.h) && Position().value_or(corner) == corner;
    }
    void SwitchFullScreen() override {
        bool isFull = SDL_GetWindowFlags(window) & SDL_WINDOW_FULLSCREEN || FillsScreen();
        if (!isFull) wasMaximised = Maximised();
        // Left maximised, it would come back higher than a Wayland desktop.
        if (!isFull && wasMaximised && !Position()) SDL_RestoreWindow(window);
        SDL_SetWindowFullscreen(window, SDL_WINDOW_FULLSCREEN_DESKTOP);
        if (!isFull) return;
        // What the desktop has filled can be given back only once the library takes it for its own.
        SDL_SetWindowFullscreen(window, 0);
        TakePlace();
        // The next time, the desktop may fill the screen by itself.
        comesBackMaximised = std::exchange(wasMaximised, false);
    }
    float Density() const override { return PixelsPerPoint() * textScale; }
    float PixelsPerPoint() const override {
        int units = 0;
        SDL_GetWindowSize(window, &units, nullptr);
        return units > 0 ? float(Size().x) / units : 1;
    }
    void SetCursor(bool visible, bool pointing) override {
        SDL_ShowCursor(visible ? SDL_ENABLE : SDL_DISABLE);
        SDL_Cursor*& cursor = pointing ? hand : arrow;
        if (!cursor) cursor = SDL_CreateSystemCursor(pointing ? SDL_SYSTEM_CURSOR_HAND : SDL_SYSTEM_CURSOR_ARROW);
        SDL_SetCursor(cursor);
    }

private:
    void MoveTo(glm::ivec2 place) {
        if (auto now = Position(); now && *now != place) SDL_SetWindowPosition(window, place.x, place.y);
    }

    /// The place is that of the contents, but desktops put the title bar there first.
    void TakePlace() {
        SDL_PumpEvents(); // a new window does not know the width of its borders yet
        if (place && Position()) MoveTo(*std::exchange(place, {}));
    }

    [[noreturn]] static void Fail(const std::string& what) {
        throw std::runtime_error(fmt::format("{} ({}).", what, SDL_GetError()));
    }

    void OpenWindow(const Display::Options& options) {
        SDL_GL_SetAttribute(SDL_GL_CONTEXT_PROFILE_MASK, SDL_GL_CONTEXT_PROFILE_ES);
        SDL_GL_SetAttribute(SDL_GL_CONTEXT_MAJOR_VERSION, 3);
        SDL_GL_SetAttribute(SDL_GL_CONTEXT_MINOR_VERSION, 0);
        SDL_GL_SetAttribute(SDL_GL_DEPTH_SIZE, 24);
        uint32_t flags = SDL_WINDOW_OPENGL | SDL_WINDOW_ALLOW_HIGHDPI;
        if (options.resizable) flags |= SDL_WINDOW_RESIZABLE;
        if (options.fillsScreen) flags |= SDL_WINDOW_FULLSCREEN_DESKTOP;
        place = PlaceOnScreen(options.position);
        wasMaximised = options.maximised && options.fillsScreen;
        glm::ivec2 corner = place.value_or(glm::ivec2(SDL_WINDOWPOS_CENTERED));
        textScale = DesktopLink::TextScale();
        glm::ivec2 size = glm::round((options.inPixels ? 1 : textScale) * glm::vec2(options.width, options.height));
        window = SDL_CreateWindow(options.title.c_str(), corner.x, corner.y, size.x, size.y, flags);
        if (window) desktop.emplace(window);
        if (window) context = SDL_GL_CreateContext(window);
        if (!context) Fail("No window can be drawn into here: OpenGL ES 3 is missing");
        // Wayland's scale is known only now.
        if (options.inPixels) size = glm::round(glm::vec2(size) / PixelsPerPoint());
        glm::ivec2 smallest = glm::min(size, glm::ivec2(320, 240));
        SDL_SetWindowMinimumSize(window, smallest.x, smallest.y);
        if (options.inPixels && PixelsPerPoint() != 1) SDL_SetWindowSize(window, size.x, size.y);
        SetIcon(options.icon);
        SDL_GL_SetSwapInterval(1);
        TakePlace();
        if (!options.maximised || options.fillsScreen) return;
        // Under Wayland, one that has shown nothing yet would not get its whole height.
        SDL_GL_SwapWindow(window);
        SDL_MaximizeWindow(window);
    }

    /// The desktop wants the top row first, and colours that are not multiplied by the opacity.
    void SetIcon(const Image& icon) {
        if (icon.Empty()) return;
        SDL_Surface* picture = SDL_CreateRGBSurfaceWithFormat(0, icon.width, icon.height, 32, SDL_PIXELFORMAT_RGBA32);
        if (!picture) return;
        for (int y = 0; y < icon.height; y++)
            for (int x = 0; x < icon.width; x++) {
                const uint8_t* from = icon.Pixel(x, icon.height - 1 - y);
                uint8_t* to = static_cast<uint8_t*>(picture->pixels) + y * picture->pitch + 4 * x;
                for (int i = 0; i < 3; i++) to[i] = from[3] ? uint8_t(std::min(255, from[i] * 255 / from[3])) : 0;
                to[3] = from[3];
            }
        SDL_SetWindowIcon(window, picture);
        SDL_FreeSurface(picture);
    }

    /// Where the window stood last time, unless that screen is gone.
    static std::optional<glm::ivec2> PlaceOnScreen(const std::optional<glm::ivec2>& wanted) {
        for (int screen = 0; wanted && screen < SDL_GetNumVideoDisplays(); screen++) {
            SDL_Rect bounds;
            SDL_Point corner{wanted->x, wanted->y};
            if (SDL_GetDisplayBounds(screen, &bounds) == 0 && SDL_PointInRect(&corner, &bounds)) return wanted;
        }
        return {};
    }

    void End() {
        if (Gone()) return;
        desktop.reset();
        if (arrow) SDL_FreeCursor(arrow);
        if (hand) SDL_FreeCursor(hand);
        if (context) SDL_GL_DeleteContext(context);
        if (window) SDL_DestroyWindow(window);
        SDL_Quit();
    }

    SDL_Window* window = nullptr;
    /// That of last time, until the window stands there: at once, or when it first leaves full screen.
    std::optional<glm::ivec2> place;
    /// Before it filled the screen, and with the next picture.
    bool wasMaximised = false, comesBackMaximised = false;
    std::optional<DesktopLink> desktop;
    SDL_GLContext context = nullptr;
    bool verticalSync = true;
    float textScale = 1;
    SDL_Cursor *arrow = nullptr, *hand = nullptr;
};

} // namespace

/// The library reads some of them when it starts.
static void SetHints() {
    // A finger counts as a touch, and not as a mouse too.
    SDL_SetHint(SDL_HINT_TOUCH_MOUSE_EVENTS, "0");
    SDL_SetHint(SDL_HINT_MOUSE_TOUCH_EVENTS, "0");
    // Input methods, such as Korean's, show by themselves what is not a finished letter yet.
    SDL_SetHint(SDL_HINT_IME_INTERNAL_EDITING, "1");
    SDL_SetHint(SDL_HINT_VIDEO_X11_FORCE_EGL, "1");
    // Other windows keep their look while this one is open.
    SDL_SetHint(SDL_HINT_VIDEO_X11_NET_WM_BYPASS_COMPOSITOR, "0");
}

bool StartWindowSystem() {
    SetHints();
    // The library's own functions for this may answer what was true when it was loaded.
    bool chosen = std::getenv("SDL_VIDEODRIVER");
    if (!chosen && !std::getenv("DISPLAY") && !std::getenv("WAYLAND_DISPLAY")) {
        SDL_SetError("neither DISPLAY nor WAYLAND_DISPLAY is set");
        return false;
    }
    // Left to itself, the library falls back to drivers that show nothing, or that take over the bare screen. On a
    // scaled Wayland desktop, only the Wayland driver gives all pixels. It is tried only where there is such a desktop,
    // as it complains on the terminal otherwise.
    if (!chosen) SDL_SetHint(SDL_HINT_VIDEODRIVER, std::getenv("WAYLAND_DISPLAY") ? "wayland,x11" : "x11");
    if (SDL_InitSubSystem(SDL_INIT_VIDEO) == 0) return true;
    if (!chosen) SDL_SetError("neither X11 nor Wayland answers");
    return false;
}

std::unique_ptr<Surface> OpenWindow(const Display::Options& options) {
    return std::make_unique<WindowSurface>(options);
}

} // namespace lumora
