/*
 * Keeps the entries as one list in the key-value store. Each change reads the whole list, alters
 * it and writes it back, so nothing is held in memory between calls. Addresses are brought to one
 * way of writing, since ids are compared as text.
 */
#include "streaming/station/ManualHeadsetStorage.h"

#include "engine/base/Texts.h"
#include "streaming/station/StoredEntries.h"

#include <fmt/format.h>
#include <nlohmann/json.hpp>

#include <algorithm>

namespace lumora {

static constexpr const char* storedHeadsets = "ManualHeadsets";

static void Store(const std::vector<ManualHeadsetStorage::ManualHeadsetEntry>& headsets) {
    Json entries = Json::array();
    for (auto& headset : headsets)
        entries.push_back({{"name", headset.name}, {"ip", headset.ip}, {"port", headset.port}});
    SaveEntries(storedHeadsets, entries);
}

// The name is not part of the id, so an entry can be renamed and still be found.
std::string ManualHeadsetStorage::ManualHeadsetEntry::GetUniqueId() const {
    return fmt::format("manual_{}_{}", ip, port);
}

std::vector<ManualHeadsetStorage::ManualHeadsetEntry> ManualHeadsetStorage::GetAll() {
    std::vector<ManualHeadsetEntry> headsets;
    for (auto& stored : LoadEntries(storedHeadsets, "ManualHeadsetStorage", "Failed to load manual headsets")) {
        if (!stored.is_object()) continue;
        ManualHeadsetEntry headset;
        Fill(stored, "name", headset.name);
        Fill(stored, "ip", headset.ip);
        Fill(stored, "port", headset.port);
        // Stored texts are checked like typed ones, and an entry without a valid address is left
        // out.
        headset.ip = ValidAddress(headset.ip).value_or("");
        if (!headset.ip.empty()) headsets.push_back(headset);
    }
    return headsets;
}

void ManualHeadsetStorage::Add(const ManualHeadsetEntry& entry) {
    auto headsets = GetAll();
    auto known = std::ranges::find(headsets, entry.GetUniqueId(), &ManualHeadsetEntry::GetUniqueId);
    if (known == headsets.end())
        headsets.push_back(entry);
    else
        known->name = entry.name;
    Store(headsets);
}

bool ManualHeadsetStorage::Remove(std::string_view uniqueId) {
    auto headsets = GetAll();
    auto known = std::ranges::find(headsets, uniqueId, &ManualHeadsetEntry::GetUniqueId);
    if (known == headsets.end()) return false;
    headsets.erase(known);
    Store(headsets);
    return true;
}

std::optional<std::string> ManualHeadsetStorage::ValidAddress(std::string_view typed) {
    std::vector<std::string> parts = Split(typed, ".");
    if (parts.size() != 4) return {};
    for (std::string& part : parts) {
        auto number = ReadInteger(part);
        bool onlyDigits = std::ranges::all_of(part, [](char letter) { return letter >= '0' && letter <= '9'; });
        // The test for digits rules out signs, so only the upper limit is left to check: 255
        // passes, 256 does not.
        if (!number || !onlyDigits || *number > 255) return {};
        // Writing the number anew turns 007 into 7, so both ways of typing lead to the same id.
        part = std::to_string(*number);
    }
    return Join(parts, ".");
}

} // namespace lumora
