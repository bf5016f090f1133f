#pragma once

#include "engine/base/Event.h"
#include "engine/graphics/Image.h"

#include <memory>
#include <optional>
#include <string>

namespace lumora {

/// The window, or a picture of the same size where there is none. One at a time; all pictures need it.
class Display {
public:
    struct Options {
        bool offscreen = false;
        int width = 1280, height = 720;
        /// On: the size is in pixels. Else it is in the desktop's units, so a scaled desktop makes the window larger.
        bool inPixels = false;
        std::string title = "Lumora";
        /// The icon beside the title and in the desktop's bars; none: the desktop's usual icon for windows.
        Image icon;
        bool resizable = true;
        /// The WindowPosition of last time; none: in the middle.
        std::optional<glm::ivec2> position;
        bool maximised = false, fillsScreen = false;
    };
    /// Throws std::runtime_error with one sentence that helps. The window's devices become the input source.
    static void Open(const Options& options);
    static void Close();
    static bool IsOpen();
    static bool Offscreen();
    /// Whether a window can be opened at all. If so, the desktop is held on to until one was open: an X server begins
    /// anew when the last program leaves it, and answers nobody meanwhile.
    static bool Available();

    static glm::ivec2 Size();
    static void Resize(int width, int height);
    /// Where the window's contents begin on the screen; none where the desktop doesn't tell.
    static std::optional<glm::ivec2> WindowPosition();
    static bool Maximised();
    /// Whether nothing of the screen is left beside the window, as in full screen.
    static bool FillsScreen();
    /// Fills the screen, or gives it back.
    static void SwitchFullScreen();
    /// Pixels for each unit of the desktop: 2 on a fine screen.
    static float Density();
    /// Frames a second at most; 0: as many as the screen shows.
    static void SetFrameLimit(int framesPerSecond);
    /// Whether a picture waits for the screen to begin a new one.
    static void SetVerticalSync(bool on);
    /// While a headset sets the pace, neither the limit nor the screen holds a frame up.
    static void SetPacedElsewhere(bool on);
    static bool PacedElsewhere();
    static void SetCursor(bool visible, bool pointing = false);

    /// The finished picture. With a window, it can be read in EndOfFrame only; off-screen at any time.
    static Image Capture();
    static Event<glm::ivec2>& OnResized();

    /// Sleeps for this many seconds, but wakes when the user touches a device or something is posted to the main
    /// thread.
    static void Sleep(double seconds);

    // These functions are for the renderer and the devices.
    /// Shows the finished picture, if there is a new one, and keeps to the frame limit.
    static void Present(bool isNew);
    /// Whether the desktop has gone away under the window: the program must end, and nothing is shown any more.
    static bool Gone();
    /// Pixels for each of the points in which the window library counts places, also the mouse's. Where these are
    /// pixels already, Density can be more: what the desktop enlarges there is up to the programs.
    static float PixelsPerPoint();
    /// Whether somebody can see the window. Off-screen, pictures are always wanted.
    static bool Seen();
    /// Raises the event if the window has another size than before.
    static void SizeChanged();
    /// OpenGL's name of what cameras without a target draw into.
    static unsigned Framebuffer();
    /// A new number after each Open; 0 while closed. Things on the graphics card are valid only as long as this number
    /// stays the same.
    static int Session();
};

} // namespace lumora
