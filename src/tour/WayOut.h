#pragma once

#include <functional>

namespace lumora {

/// The way back, and out: what is open over a place, what of it lies in front, and how each closes. A new kind of thing
/// that opens over places is a row in this class's table.
class WayOut {
public:
    /// Reacts to the back button and the escape key: leaves an open medium or dialog, else switches between menu and
    /// tour.
    static void ExitIsolatedOrToggleMenu();
    /// Set by the menu: leaves a panel that is open there. True when there was one.
    static inline std::function<bool()> leaveMenuPanel;

    /// Whether a medium, a text, a page, a question or the tour's menu is open over the place.
    static bool IsAnythingOpen();
    /// Closes what lies in front of the place; false when nothing is open there that this device's user may close.
    static bool CloseForemost();
    /// Closes all that the user has opened over the place, but neither questions nor messages.
    static void CloseAllOpened();
    /// The same without the panels of the tour's own interface.
    static void CloseAllButSkin();
    static void CloseIsolatedMedia();
};

} // namespace lumora
