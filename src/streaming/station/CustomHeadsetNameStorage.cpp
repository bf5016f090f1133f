/*
 * Keeps the guide's names for headsets as one stored JSON array, with a serial number and a name
 * in each entry. Both methods load the array afresh, and SetName writes it back whole.
 */
#include "streaming/station/CustomHeadsetNameStorage.h"

#include "streaming/station/StoredEntries.h"

#include <nlohmann/json.hpp>

namespace lumora {

static constexpr const char* storedNames = "CustomHeadsetNames";

static Json LoadNames() { return LoadEntries(storedNames, "CustomHeadsetNameStorage", "Failed to load custom names"); }

// An entry that is not an object reads as empty text, so it matches no serial number and does not
// disturb the search.
static std::string TextOf(const Json& entry, std::string_view field) {
    std::string text;
    if (entry.is_object()) Fill(entry, field, text);
    return text;
}

void CustomHeadsetNameStorage::SetName(const std::string& deviceSerial, std::string_view customName) {
    if (deviceSerial.empty()) return;
    Json names = Json::array();
    // Copies all entries but those of this headset, which also removes duplicates. The new name is
    // then added at the end, or left out if it is empty.
    for (auto& entry : LoadNames())
        if (TextOf(entry, "deviceSerial") != deviceSerial) names.push_back(entry);
    if (!customName.empty()) names.push_back({{"deviceSerial", deviceSerial}, {"customName", customName}});
    SaveEntries(storedNames, names);
}

std::string CustomHeadsetNameStorage::GetName(const std::string& deviceSerial) {
    if (deviceSerial.empty()) return {};
    for (auto& entry : LoadNames())
        if (TextOf(entry, "deviceSerial") == deviceSerial) return TextOf(entry, "customName");
    return {};
}

} // namespace lumora
