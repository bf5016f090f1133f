#pragma once

#include "engine/graphics/Image.h"

#include <memory>
#include <optional>
#include <vector>

namespace lumora {

/// Takes pictures of one monitor. Every call may wait for the window system, so it lives on a worker. Throws
/// std::runtime_error with the reason where there is none.
class DesktopReader {
public:
    /// In the desktop's own pixels, counted from the upper left.
    struct Monitor {
        glm::ivec2 origin, size;
    };
    /// From 1 to 8 of them; none without a window system.
    static std::vector<Monitor> Monitors();

    /// One that isn't there any more: the first.
    explicit DesktopReader(int monitor, bool showCursor);
    ~DesktopReader();
    const Monitor& Place() const { return place; }
    Image Capture();

private:
    struct Connection;
    void DrawCursor(Image& picture) const;

    std::unique_ptr<Connection> connection;
    Monitor place{};
    bool showCursor;
};

} // namespace lumora
