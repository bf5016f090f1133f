#include "tour/readers/TourMedia.h"

namespace lumora {

namespace {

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

void ReadTourSounds(TourData& tour, const pugi::xml_node& media) {
    auto& sounds = tour.audioDict["-1"];
    sounds.clear();
    for (auto child : media.children("sound")) {
        Record& record = sounds.emplace_back();
        record.Set("panorama_id", "-1");
        StoreSound(record, child);
        StoreMediaAddress(record, child, SourceChoice::Last, false);
    }
}

} // namespace lumora
