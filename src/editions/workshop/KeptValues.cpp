#include "editions/workshop/KeptValues.h"

#include "engine/base/KeyValueStore.h"
#include "foundation/preferences/Preferences.h"

namespace lumora {

KeptValues::KeptValues(const std::vector<std::string>& keys) {
    auto& store = KeyValueStore::Get();
    for (auto& key : keys) {
        Value& value = values.emplace_back(
            Value{key, store.GetText(key), store.GetInteger(key), store.GetFloat(key), std::nullopt});
        if (Preferences::Has("global", key)) value.preference = Preferences::GetString(key);
    }
}

KeptValues::~KeptValues() {
    auto& store = KeyValueStore::Get();
    for (auto& [key, text, integer, number, preference] : values) {
        if (preference)
            Preferences::SetString("global", key, *preference);
        else
            Preferences::RemovePref("global", key);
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
