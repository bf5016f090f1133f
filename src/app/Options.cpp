#include "app/Options.h"

#include "engine/base/Texts.h"

#include <fmt/format.h>

#include <stdexcept>

namespace lumora {

std::string_view Options::HelpText() {
    return R"(Lumora plays virtual tours made in Pano2VR or krpano.

    lumora [options] [TOUR]        (./play in a copy of its sources)

TOUR is a tour's folder, its XML file or its web address. Without one, the tour that comes with the player opens.

    --offscreen         no window, even where there is a display: the player walks by itself
    --size WxH          size of the picture (1280x720)
    --visit all         open all nodes one after another, each once it is fully shown, then quit
    --visit NODE,NODE   open these nodes
    --open              in each of them, also open what its marks show
    --answers FILE      answer its questions: {"node1|Point01": ["a", "b"]}
    --pictures DIR      leave a picture of each node there, named after it
    --report FILE       write what happens as one JSON object a line
    --edition NAME      play as another edition: a folder in assets/editions
    --set NAME=VALUE    change a setting for this run; AppSettings.startInVRStandalone shows a headset's view
    --list-settings     tell all that an edition can set and place
    --version           tell the version
    --help              this text

Without a display and without options, the player walks through the tour and leaves its pictures in ./pictures.
)";
}

static void ReadSize(std::string_view text, Options& options) {
    auto parts = Split(text, "x");
    auto width = parts.size() == 2 ? ReadInteger(parts[0]) : std::nullopt;
    auto height = parts.size() == 2 ? ReadInteger(parts[1]) : std::nullopt;
    if (!width || !height || *width < 16 || *height < 16 || *width > 8192 || *height > 8192)
        throw std::runtime_error("--size takes a width and a height from 16 to 8192, such as 1280x720");
    options.width = *width;
    options.height = *height;
    options.sized = true;
}

Options Options::Read(int count, char** words) {
    Options options;
    bool onlyTours = false;
    for (int i = 1; i < count; i++) {
        std::string_view word = words[i];
        if (onlyTours || word.empty() || word[0] != '-') {
            if (!options.tour.empty()) throw std::runtime_error("only one tour can be opened at a time");
            options.tour = word;
            continue;
        }
        std::optional<std::string> value;
        if (size_t equals = word.find('='); equals != std::string_view::npos) {
            value = word.substr(equals + 1);
            word = word.substr(0, equals);
        }
        auto Value = [&]() -> std::string {
            if (value) return *value;
            if (i + 1 >= count) throw std::runtime_error(fmt::format("{} needs a value; --help tells more", word));
            return words[++i];
        };
        if (word == "--")
            onlyTours = true;
        else if (word == "--help" || word == "-h")
            options.help = true;
        else if (word == "--list-settings")
            options.listSettings = true;
        else if (word == "--version")
            options.version = true;
        else if (word == "--offscreen")
            options.offscreen = true;
        else if (word == "--open")
            options.open = options.visits = true;
        else if (word == "--size")
            ReadSize(Value(), options);
        else if (word == "--visit") {
            options.visits = true;
            if (std::string nodes = Value(); nodes != "all") options.visit = Split(nodes, ",");
        } else if (word == "--pictures")
            options.pictures = Value();
        else if (word == "--answers")
            options.answers = Value();
        else if (word == "--report")
            options.report = Value();
        else if (word == "--edition")
            options.edition = Value();
        else if (word == "--set")
            options.overrides.push_back(Value());
        else
            throw std::runtime_error(fmt::format("there is no option {}; --help tells which there are", word));
    }
    return options;
}

} // namespace lumora
