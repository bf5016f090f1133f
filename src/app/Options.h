#pragma once

#include "engine/base/Files.h"

#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace lumora {

/// What the command line asks for.
struct Options {
    /// A folder, a file or an address, as it was typed; empty: the tour that comes with the player.
    std::string tour;
    std::string edition = "lumora";
    /// Settings of the build configuration for this run: "viewerMode=Server".
    std::vector<std::string> overrides;

    bool offscreen = false;
    int width = 1280, height = 720;
    /// Whether the size was asked for, rather than the usual one.
    bool sized = false;

    /// Opens nodes one after another, then quits.
    bool visits = false;
    /// Empty with `visits`: all of them.
    std::vector<std::string> visit;
    /// In each of them, also presses every mark that shows more.
    bool open = false;
    std::optional<Path> pictures, report;
    /// A file with answers for the questions of each node that is shown.
    std::optional<Path> answers;

    bool help = false, listSettings = false, version = false;

    /// Throws std::runtime_error with one sentence on what is wrong.
    static Options Read(int count, char** words);
    static std::string_view HelpText();
};

} // namespace lumora
