/*
 * Reads and writes short lists as JSON texts in the key-value store.
 */
#include "streaming/station/StoredEntries.h"

#include "engine/base/KeyValueStore.h"
#include "engine/base/Log.h"

#include <nlohmann/json.hpp>

namespace lumora {

Json LoadEntries(const std::string& key, std::string_view className, std::string_view what) {
    auto text = KeyValueStore::Get().GetText(key);
    if (!text) return Json::array();
    // This reason stays when the text is valid JSON but holds no list.
    std::string error = "no list of entries";
    auto stored = ParseJson(*text, &error);
    if (stored && stored->is_object() && stored->contains("entries") && (*stored)["entries"].is_array())
        return (*stored)["entries"];
    // Moved away from its key, so the next load finds nothing and does not report the same damage
    // again.
    KeyValueStore::Get().SetText(key + "Damaged", *text);
    KeyValueStore::Get().Remove(key);
    Log::Info("[{}] {}: {}", className, what, error);
    return Json::array();
}

void SaveEntries(const std::string& key, Json entries) {
    KeyValueStore::Get().SetText(key, WriteJson(Json{{"entries", std::move(entries)}}));
}

} // namespace lumora
