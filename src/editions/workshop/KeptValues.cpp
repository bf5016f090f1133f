/*
 * Notes stored entries and preferences when it is created and writes them back when it is
 * destroyed, so it must be created before a test changes them.
 */
#include "editions/workshop/KeptValues.h"

#include "engine/base/KeyValueStore.h"

namespace lumora {

KeptValues::KeptValues(std::vector<std::string> keys, std::vector<AnyPreference*> preferences) {
    for (AnyPreference* each : preferences) {
        values.emplace_back(each, each->Text());
        // A preference's own entry in the store is kept as well, under its name.
        keys.push_back(each->name);
    }
    auto& store = KeyValueStore::Get();
    for (auto& key : keys) entries.push_back({key, store.GetText(key), store.GetInteger(key), store.GetFloat(key)});
}

KeptValues::~KeptValues() {
    for (auto& [preference, text] : values) preference->SetTextForThisRun(text);
    auto& store = KeyValueStore::Get();
    for (auto& [key, text, integer, number] : entries) {
        // A key that had no value at the start is removed, so nothing a test added stays.
        if (text)
            store.SetText(key, *text);
        else if (integer)
            store.SetInteger(key, *integer);
        else if (number)
            store.SetFloat(key, *number);
        else
            store.Remove(key);
    }
}

} // namespace lumora
