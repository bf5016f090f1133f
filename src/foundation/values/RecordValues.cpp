/*
 * Reads values from a tour's records and from XML attributes, with a default for what is missing.
 * Hotspots have further fallbacks: a property may come from the hotspot or from the tour's setting
 * for all hotspots, and a distance from one of several places in which the author may have written
 * it, or else from the preferences.
 */
#include "foundation/values/RecordValues.h"

#include "engine/base/Pattern.h"
#include "engine/base/Texts.h"
#include "engine/base/Xml.h"
#include "foundation/preferences/Preferences.h"
#include "foundation/values/TextValues.h"

#include <algorithm>

namespace lumora {

std::string GetDictString(const Record& record, std::string_view key, std::string_view otherwise) {
    auto* value = record.Find(key);
    // A key that is present with an empty text returns that empty text and not the default.
    return value ? *value : std::string(otherwise);
}

float GetDictFloat(const Record& record, std::string_view key, float otherwise) {
    return ParseFloat(record[key], otherwise);
}

int GetDictInt(const Record& record, std::string_view key, int otherwise) {
    return ReadInteger(record[key]).value_or(otherwise);
}

bool GetDictBool(const Record& record, std::string_view key, bool otherwise) {
    const std::string& value = record[key];
    // Only an empty or missing value gives the default; any other text, such as "yes", is false.
    return value.empty() ? otherwise : value == "1" || EqualsIgnoringCase(value, "true");
}

std::string GetAttribString(const pugi::xml_node& node, const char* name, std::string_view otherwise) {
    auto attribute = node.attribute(name);
    return attribute ? attribute.value() : std::string(otherwise);
}

int GetAttribInt(const pugi::xml_node& node, const char* name, int otherwise) {
    // For a missing attribute pugixml gives an empty text and not null, so it can be read without
    // a check.
    return ReadInteger(node.attribute(name).value()).value_or(otherwise);
}

std::string GetHotspotProperty(const Record* node, const Record& tour, std::string_view key,
                               std::string_view otherwise) {
    // The node may be null, and an empty value counts as missing, so both lead on to the tour.
    if (node && !(*node)[key].empty()) return (*node)[key];
    // For the key "color" this is "masternode_hotspots_color".
    const std::string& ofAll = tour["masternode_hotspots_" + std::string(key)];
    return ofAll.empty() ? std::string(otherwise) : ofAll;
}

namespace {

/// The distance that the author wrote in one of four places; the first one that exists counts.
std::string WrittenDistance(const Record& hotspot) {
    // Takes as little as possible up to the next "_" or the end: "door_distance2.5_x" gives "2.5".
    static const Pattern mark("_distance(.+?)(_|$)");
    // Leaves out the unit and the semicolon: "distance = 3 m;" gives "3".
    static const Pattern assignment(R"(distance\s?=\s?(.+?)(\s?m?\s?;|$))");
    auto found = [](const Pattern& pattern, const std::string& text) {
        auto match = pattern.Find(text);
        return match ? (*match)[1] : std::string();
    };
    const std::string &id = hotspot["id"], &target = hotspot["target"];
    // The first place that holds the word decides, even when the pattern then finds nothing in it.
    // In the target "_distance" must be tested before "distance", which it contains.
    if (id.find("_distance") != std::string::npos) return found(mark, id);
    if (target.find("_distance") != std::string::npos) return found(mark, target);
    if (target.find("distance") != std::string::npos) return found(assignment, target);
    return hotspot["distance"];
}

} // namespace

float GetHotspotDistance(const Record& hotspot) {
    constexpr float nearest = 0.5f;
    bool polygon = hotspot["type"] == "Poly";
    // When nothing readable was written, the preference for the hotspot's type takes over.
    auto written = ReadGroupedNumber(WrittenDistance(hotspot));
    float distance = written   ? static_cast<float>(*written)
                     : polygon ? preferences.polyHotspotDistance.Get()
                               : preferences.hotspotDistance.Get();
    // The lower limit holds for preferences too: 0.2 becomes 0.5.
    return std::max(distance, nearest);
}

} // namespace lumora
