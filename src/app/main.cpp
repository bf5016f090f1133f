/*
 * Starts the program: reads the options, answers requests for help, settings or the version by
 * printing and leaving with 0, and otherwise returns what the player's run returns.
 */
#include "app/Options.h"
#include "app/Placeables.h"
#include "app/Player.h"
#include "foundation/edition/Customization.h"

#include <fmt/format.h>

#include <cstdio>
#include <exception>

int main(int count, char** words) {
    // Keeps the lines in order when both streams are written to the same file.
    std::setvbuf(stdout, nullptr, _IOLBF, 0);
    try {
        auto options = lumora::Options::Read(count, words);
        if (options.help) {
            fmt::print("{}", lumora::Options::HelpText());
            return 0;
        }
        if (options.listSettings) {
            lumora::AddPlaceables();
            fmt::print("{}", lumora::Customization::ListSettings());
            return 0;
        }
        if (options.version) {
            fmt::print("Lumora {}\n", LUMORA_VERSION);
            return 0;
        }
        return lumora::Player(std::move(options)).Run();
    } catch (const std::exception& error) {
        // Reading the options and running the player both lie inside the try, so a std::exception
        // from either becomes one line and exit code 2.
        fmt::print(stderr, "lumora: {}\n", error.what());
        return 2;
    }
}
