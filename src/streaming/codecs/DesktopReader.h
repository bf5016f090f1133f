#pragma once

#include "engine/graphics/Image.h"

#include <memory>
#include <optional>
#include <vector>

namespace lumora {

/// Takes pictures of a monitor. Every call may wait for the window system, so it belongs on a worker. Throws
/// std::runtime_error with the reason when there is no monitor.
class DesktopReader {
public:
    /// In the desktop's own pixels, counted from the upper left.
    struct Monitor {
        glm::ivec2 origin, size;
    };
    /// Returns at most eight monitors, and at least one; empty without a window system.
    static std::vector<Monitor> Monitors();

    /// When the monitor no longer exists, the first one is used.
    explicit DesktopReader(int monitor, bool showCursor);
    ~DesktopReader();
    Image Capture();

private:
    struct Connection;
    void DrawCursor(Image& picture) const;

    std::unique_ptr<Connection> connection;
    Monitor place{};
    bool showCursor;
};

} // namespace lumora
