#pragma once

#include "engine/base/Json.h"
#include "engine/base/Maths.h"
#include "support/TemporaryFolder.h"
#include "support/TestScreen.h"

#include <nlohmann/json.hpp>

#include <functional>
#include <optional>
#include <string>
#include <vector>

namespace lumora {

/// The program as a separate process on the real clock, for a user who has never run it. It has its own folders and its
/// own screen, so several can run at once. Waits end as soon as their condition holds; the limits only prevent a test
/// from hanging.
class Program {
public:
    ~Program();

    /// Call it before Start. The screen has no window manager, so the window's pixels are those of the screen. Without
    /// this call there is no screen.
    void OpenScreen(int width = 1280, int height = 720) { screen.emplace(width, height); }
    /// Ends the screen under the program, as a log-out does.
    void CloseScreen() { screen.reset(); }
    /// Call it before Start, in place of OpenScreen: a Wayland desktop that enlarges what knows nothing of its scale,
    /// and has an X display beside it, as GNOME and KDE do. The window fills the screen, but for the shell "desktop".
    void OpenDesktop(int scale, const std::string& keyboard, const std::string& shell = "kiosk");
    void CloseDesktop();
    /// Call it before Start. Adds an edition next to "lumora"; `text` is its edition.json.
    void AddEdition(const std::string& name, const std::string& text);
    /// Starts the program in `folder` with these arguments.
    void Start(std::vector<std::string> words);
    /// Waits for the end and returns the exit code; -1 if the program has crashed or did not end.
    int Wait();
    /// Starts the program and waits for its end.
    int Complete(std::vector<std::string> words);
    /// Asks the program to end, and waits.
    int End();
    /// Kills the program at once, like a power cut.
    void Kill();

    /// In bytes, of the last run that has ended.
    size_t PeakMemory() const { return peakMemory; }
    /// All output so far.
    std::string Said() const;
    /// All complete lines of a report so far.
    std::vector<Json> Events(const Path& report = "report.jsonl") const;
    /// Waits for the next event in "report.jsonl" with this name and these values. Each event is found only once.
    bool WaitFor(const std::string& event, const Json& values = Json::object());
    /// Waits for the condition; false if the program ends first.
    bool WaitUntil(const std::function<bool()>& condition);

    /// Uses the mouse and the keyboard on its screen. `words` are arguments of xdotool: "mousemove 40 700 click 1".
    bool Act(const std::string& words) const;
    /// Moves the pointer, clicks and stays for a moment, so that even a slow frame notices each step.
    bool Click(glm::ivec2 place) const;
    /// Clicks one of the player's own buttons as soon as it is highlighted. `aside` leads from there to a point where
    /// the button's colour is visible, beside its words and the pointer.
    bool Press(glm::ivec2 place, glm::ivec2 aside = {0, -18});
    /// The current colour of a pixel, counted from the top left.
    glm::ivec3 Pixel(int x, int y) const { return screen->Pixel(x, y); }
    /// Waits until this place has about this colour.
    bool Shows(glm::ivec2 place, glm::ivec3 colour);

    TemporaryFolder folder;
    Path program = LUMORA_PROGRAM;
    /// If true, the program looks for other devices in the network.
    bool networking = false;
    /// Additional environment variables, such as "SDL_AUDIODRIVER=disk".
    std::vector<std::string> environment;
    /// The file that names the OpenXR runtime; see TestHeadset.
    Path runtime = folder / "no-runtime.json";

private:
    bool Running();
    int process = 0, status = 0, desktop = 0;
    std::optional<TestScreen> screen;
    size_t eventsSeen = 0, peakMemory = 0;
};

} // namespace lumora
