#include "tour/readers/TourMedia.h"

#include "engine/base/Texts.h"

#include <limits>

namespace lumora {

namespace {

/// A value that must be one of some whole numbers.
struct Choice {
    const char* name;
    int lowest, highest;
    std::string_view meaning;
};
constexpr Choice choices[] = {
    {"loop", -1, std::numeric_limits<int>::max(), "0 is without end, 1 is once, and -1 waits for a click"},
    {"mode", 0, 7, "it goes from 0 to 7"},
    {"clickmode", 0, 4, "it goes from 0 to 4"},
};
/// What the author of a medium must be told of its values. The player takes its own in place of wrong ones.
std::vector<std::string> MistakesIn(const pugi::xml_node& medium) {
    std::vector<std::string> mistakes;
    for (auto [name, lowest, highest, meaning] : choices) {
        std::string_view value = Trim(medium.attribute(name).value());
        auto number = ReadInteger(value);
        if (!value.empty() && (!number || *number < lowest || *number > highest))
            mistakes.push_back(fmt::format("the {} of <{} id=\"{}\"> can't be \"{}\": {}", name, medium.name(),
                                           medium.attribute("id").value(), value, meaning));
    }
    for (const char* name : {"level", "ambientlevel", "pan", "tilt", "pansize", "tiltsize", "field", "fov", "stretch",
                             "rotx", "roty", "rotz"})
        if (std::string mistake = WhyNoNumber(medium, name); !mistake.empty()) mistakes.push_back(mistake);
    return mistakes;
}

void StoreSound(Record& record, const pugi::xml_node& sound) {
    StoreAttributes(record, sound,
                    {"id", "mode", "ambientlevel", "pan", "pansize", "tilt", "tiltsize", "loop", "level", "field",
                     "nodechangekeep"});
}

/// Stores the values that pictures and films have in common. Where they lie over each other, the tour's order decides.
void StoreOverlay(Record& record, const pugi::xml_node& element, int order) {
    record.Set("x_order", std::to_string(order));
    StoreAttributes(record, element,
                    {"id", "width", "height", "fov", "pan", "tilt", "stretch", "clickmode", "popoutscaling",
                     "popbackmode", "rotx", "roty", "rotz"});
}

} // namespace

void ReadNodeMedia(const NodeReading& node, const pugi::xml_node& media) {
    TourData& tour = node.reading.tour;
    auto add = [&](TourData::NodeRecords& records, const char* setKey) -> Record& {
        Record& record = records[node.id].emplace_back();
        record.Set(setKey, node.set);
        return record;
    };
    int order = 0;
    for (auto child : media.children()) {
        std::string_view name = child.name();
        for (auto& mistake : MistakesIn(child)) node.Mistake(mistake);
        if (name == "webelement") {
            StoreAttributes(add(tour.webelementsDict, "panorama_stereoid"), child,
                            {"id", "permeable", "code", "pan", "tilt", "fov", "rotx", "roty", "rotz", "width", "height",
                             "stretch", "handcursor", "clickmode", "popoutscaling", "popbackmode", "hidepinned"});
        } else if (name == "lensflare") {
            StoreAttributes(add(tour.flaresDict, "panorama_stereoid"), child,
                            {"id", "type", "blinding", "tilt", "pan", "color", "alpha"});
        } else if (name == "image") {
            Record& record = add(tour.imageDict, "panorama_id");
            StoreOverlay(record, child, order++);
            StoreAttributes(record, child, {"hidepinned", "handcursor"});
            StoreMediaAddress(record, child, SourceChoice::Last);
        } else if (name == "video") {
            Record& record = add(tour.videoDict, "panorama_id");
            StoreOverlay(record, child, order++);
            StoreAttributes(record, child,
                            {"mode", "loop", "level", "ambientlevel", "startmutedmobile", "pansize", "tiltsize",
                             "field", "poster", "maskimage"});
            StoreMediaAddress(record, child, SourceChoice::First);
        } else if (name == "sound") {
            Record& record = add(tour.audioDict, "panorama_id");
            StoreSound(record, child);
            StoreMediaAddress(record, child, SourceChoice::First);
        }
    }
}

void ReadTourSounds(TourReading& reading, const pugi::xml_node& media) {
    auto& sounds = reading.tour.audioDict["-1"];
    sounds.clear();
    for (auto child : media.children("sound")) {
        for (auto& mistake : MistakesIn(child)) reading.mistakes.push_back("The whole tour: " + mistake);
        Record& record = sounds.emplace_back();
        record.Set("panorama_id", "-1");
        StoreSound(record, child);
        StoreMediaAddress(record, child, SourceChoice::Last, false);
    }
}

} // namespace lumora
