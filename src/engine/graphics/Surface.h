#pragma once

#include "engine/graphics/Display.h"

#include <memory>

namespace lumora {

/// What the display shows its pictures on. The surface holds the OpenGL context, which stays current while it lives.
class Surface {
public:
    virtual ~Surface() = default;
    virtual glm::ivec2 Size() const = 0;
    virtual void Resize(glm::ivec2 size) = 0;
    /// OpenGL's name of what cameras draw into.
    virtual unsigned Framebuffer() const { return 0; }
    virtual void Present() = 0;
    virtual void SetVerticalSync(bool) {}
    /// Pictures a second that make sense; 0: no limit.
    virtual float RefreshRate() const { return 0; }

    virtual std::optional<glm::ivec2> Position() const { return {}; }
    /// Whether the desktop has gone away under the window. Then nothing more may be asked of it.
    virtual bool Gone() const { return false; }
    /// False while the window is minimised, or on another of the desktops.
    virtual bool Seen() const { return true; }
    virtual bool Maximised() const { return false; }
    virtual bool FillsScreen() const { return false; }
    virtual void SwitchFullScreen() {}
    virtual float Density() const { return 1; }
    virtual float PixelsPerPoint() const { return 1; }
    virtual void SetCursor(bool, bool) {}
};

/// Connects to the desktop, if there is one. The window's end also ends the connection.
bool StartWindowSystem();

/// The two kinds of surfaces. Both functions throw std::runtime_error with one sentence that helps.
std::unique_ptr<Surface> OpenWindow(const Display::Options& options);
std::unique_ptr<Surface> OpenOffscreen(glm::ivec2 size);

} // namespace lumora
