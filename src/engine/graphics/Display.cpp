#include "engine/graphics/Display.h"

#include "engine/graphics/Renderer.h"
#include "engine/graphics/Surface.h"
#include "engine/graphics/WindowInput.h"

#include <GLES3/gl3.h>
// gl2ext.h needs the types of gl3.h.
#include <GLES2/gl2ext.h>
#include <SDL.h>

#include <dlfcn.h>
#include <link.h>

#include <thread>

namespace lumora {

namespace {

/// Kept apart from the state below, which is destroyed at the end of the program: other statics still ask for the
/// session then.
int session = 0;

struct State {
    std::unique_ptr<Surface> surface;
    std::shared_ptr<WindowInput> input;
    /// The size stands without a display too, since interfaces are laid out for it.
    glm::ivec2 size{1280, 720};
    int opened = 0, frameLimit = 0;
    bool verticalSync = true, pacedElsewhere = false;
    std::chrono::steady_clock::time_point nextFrame;
    ~State() {
        surface.reset();
        session = 0;
    }
} display;

/// Once a driver is unloaded, the leak check would report what the driver still holds.
void KeepDriversForLeakCheck() {
    if (!__has_feature(address_sanitizer)) return;
    auto keep = [](dl_phdr_info* library, size_t, void*) {
        if (*library->dlpi_name) dlopen(library->dlpi_name, RTLD_LAZY | RTLD_NOLOAD | RTLD_NODELETE);
        return 0;
    };
    dl_iterate_phdr(keep, nullptr);
}

void KeepToFrameLimit() {
    // Vertical sync keeps the screen's exact pace. Where a driver has no vertical sync, this limit paces the frames, a
    // little faster than the screen.
    float rate = display.frameLimit ? float(display.frameLimit) : display.surface->RefreshRate() * 1.25f;
    if (rate <= 0) return;
    std::this_thread::sleep_until(display.nextFrame);
    auto period =
        std::chrono::duration_cast<std::chrono::steady_clock::duration>(std::chrono::duration<float>(1 / rate));
    display.nextFrame = std::max(display.nextFrame, std::chrono::steady_clock::now() - period) + period;
}

} // namespace

void Display::Open(const Options& options) {
    Close();
    session = ++display.opened;
    try {
        display.surface = options.offscreen ? OpenOffscreen({options.width, options.height}) : OpenWindow(options);
    } catch (...) {
        session = 0;
        throw;
    }
    KeepDriversForLeakCheck();
    // Our colours are sRGB already, and must not be encoded again.
    glDisable(GL_FRAMEBUFFER_SRGB_EXT);
    if (!options.offscreen) Input::SetSource(display.input = std::make_shared<WindowInput>());
    SizeChanged();
}

void Display::Close() {
    if (display.input && &Input::Source() == display.input.get()) Input::SetSource(nullptr);
    display.input.reset();
    display.surface.reset();
    session = 0;
}

bool Display::IsOpen() { return display.surface != nullptr; }
bool Display::Offscreen() { return !display.input; }
int Display::Session() { return session; }
unsigned Display::Framebuffer() { return display.surface ? display.surface->Framebuffer() : 0; }

bool Display::Available() { return StartWindowSystem(); }

glm::ivec2 Display::Size() { return display.size; }

void Display::Resize(int width, int height) {
    if (display.surface)
        display.surface->Resize({width, height});
    else
        display.size = {width, height};
    Renderer::Forget();
    SizeChanged();
}

void Display::SizeChanged() {
    glm::ivec2 size = display.surface ? display.surface->Size() : display.size;
    static glm::ivec2 told = size;
    display.size = size;
    if (told == size) return;
    told = size;
    OnResized()(size);
}

std::optional<glm::ivec2> Display::WindowPosition() {
    return display.surface ? display.surface->Position() : std::nullopt;
}
bool Display::Maximised() { return display.surface && display.surface->Maximised(); }
bool Display::FillsScreen() { return display.surface && display.surface->FillsScreen(); }
void Display::SwitchFullScreen() {
    if (display.surface) display.surface->SwitchFullScreen();
    // The window waits for a picture, also when its size stays the same.
    Renderer::Forget();
}
float Display::Density() { return display.surface ? display.surface->Density() : 1; }
void Display::SetFrameLimit(int framesPerSecond) { display.frameLimit = std::max(0, framesPerSecond); }
void Display::SetVerticalSync(bool on) { display.verticalSync = on; }
void Display::SetPacedElsewhere(bool on) { display.pacedElsewhere = on; }
bool Display::PacedElsewhere() { return display.pacedElsewhere; }

void Display::SetCursor(bool visible, bool pointing) {
    if (display.surface && !Gone()) display.surface->SetCursor(visible, pointing);
}

Image Display::Capture() {
    Image image(Size().x, Size().y);
    if (!IsOpen()) return image;
    Renderer::DrawLeftOut();
    glBindFramebuffer(GL_FRAMEBUFFER, Framebuffer());
    glPixelStorei(GL_PACK_ALIGNMENT, 4);
    glReadPixels(0, 0, image.width, image.height, GL_RGBA, GL_UNSIGNED_BYTE, image.pixels.data());
    // The captured picture is opaque, as the screen is.
    for (size_t i = 3; i < image.pixels.size(); i += 4) image.pixels[i] = 255;
    return image;
}

bool Display::Gone() { return display.surface && display.surface->Gone(); }

float Display::PixelsPerPoint() { return display.surface ? display.surface->PixelsPerPoint() : 1; }
bool Display::Seen() { return !display.surface || display.surface->Seen(); }

void Display::Present(bool isNew) {
    if (!IsOpen() || Gone()) return;
    display.surface->SetVerticalSync(display.verticalSync && !display.pacedElsewhere);
    if (isNew) display.surface->Present();
    if (!display.pacedElsewhere) KeepToFrameLimit();
}

void Display::Sleep(double seconds) {
    if (display.input && seconds > 0 && !display.pacedElsewhere) display.input->Wait(seconds);
}

Event<glm::ivec2>& Display::OnResized() {
    static Event<glm::ivec2> event;
    return event;
}

} // namespace lumora
