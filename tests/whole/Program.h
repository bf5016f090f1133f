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

/// The program itself as a process, on the real clock, for a user who has never run it. Its folders and its screen are
/// its own, so runs can go side by side. Waits end with what they wait for; their limit only keeps a test from hanging.
class Program {
public:
    ~Program();

    /// Before Start: a screen without a window manager, so the window's pixels are the screen's. Else there is none.
    void OpenScreen(int width = 1280, int height = 720) { screen.emplace(width, height); }
    /// Before Start: gives it this edition of its own, beside "lumora". `text`: its edition.json.
    void AddEdition(const std::string& name, const std::string& text);
    /// It runs in `folder`.
    void Start(std::vector<std::string> words);
    /// Its exit code; -1 when it crashed, or did not end.
    int Wait();
    /// Starts it, and waits.
    int Complete(std::vector<std::string> words);
    /// Asks it to end, and waits.
    int End();
    /// Ends it on the spot, as a power cut would.
    void Kill();

    /// Bytes, of the run that has ended last.
    size_t PeakMemory() const { return peakMemory; }
    /// What it has printed so far.
    std::string Said() const;
    /// The whole lines of a report so far.
    std::vector<Json> Events(const Path& report = "report.jsonl") const;
    /// For the next event of this name in "report.jsonl" that has these values too; each is found once.
    bool WaitFor(const std::string& event, const Json& values = Json::object());
    /// False when the program ends first.
    bool WaitUntil(const std::function<bool()>& condition);

    /// Mouse and keys on its screen, in the words of xdotool: "mousemove 40 700 click 1".
    bool Act(const std::string& words) const;
    /// The pointer comes, clicks and stays for a moment, so that a slow frame sees each of them.
    bool Click(glm::ivec2 place) const;
    /// Clicks one of the player's own buttons as soon as it lights up under the pointer. `aside`: from there to where
    /// neither its words nor the pointer hide its colour.
    bool Press(glm::ivec2 place, glm::ivec2 aside = {0, -18});
    /// The colour on its screen now, counted from the upper left.
    glm::ivec3 Pixel(int x, int y) const { return screen->Pixel(x, y); }
    /// Waits until this place has nearly this colour.
    bool Shows(glm::ivec2 place, glm::ivec3 colour);

    TemporaryFolder folder;
    Path program = LUMORA_PROGRAM;
    /// It looks for others in the network.
    bool networking = false;
    /// More of it than usual: "SDL_AUDIODRIVER=disk".
    std::vector<std::string> environment;
    /// The file that names its OpenXR runtime: see TestHeadset.
    Path runtime = folder / "no-runtime.json";

private:
    bool Running();
    int process = 0, status = 0;
    std::optional<TestScreen> screen;
    size_t eventsSeen = 0, peakMemory = 0;
};

} // namespace lumora
