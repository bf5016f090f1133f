#pragma once

#include "engine/base/Files.h"

#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace lumora {

/// The options of the command line.
struct Options {
    /// A folder, a file or an address, as it was typed; empty: the tour that comes with the player.
    std::string tour;
    std::string edition = "lumora";
    /// Settings of the build configuration for this run: "viewerMode=Server".
    std::vector<std::string> overrides;

    bool offscreen = false;
    int width = 1280, height = 720;
    /// Whether the size was given on the command line.
    bool sized = false;

    /// Opens nodes one after another, then quits.
    bool visits = false;
    /// The nodes to open; empty with `visits`: all nodes.
    std::vector<std::string> visit;
    /// Also presses every mark that shows more, in each of the nodes.
    bool open = false;
    std::optional<Path> pictures, report;
    /// A file with answers to the questions in the shown nodes.
    std::optional<Path> answers;

    bool help = false, listSettings = false, version = false;

    /// Throws std::runtime_error with one sentence on what is wrong.
    static Options Read(int count, char** words);
    static std::string_view HelpText();
};

} // namespace lumora
