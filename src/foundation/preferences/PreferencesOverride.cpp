#include "foundation/preferences/PreferencesOverride.h"

#include "engine/base/Log.h"
#include "foundation/preferences/PreferenceText.h"
#include "foundation/preferences/Preferences.h"

#include <set>

namespace lumora {

namespace {

std::string Described(const PreferencesOverride::OverridePreference& entry) {
    return entry.preferenceName + " Value: " + Preferences::ForLog(entry.preferenceName, entry.preferenceValue);
}

/// The preference that an entry sets. Null for an entry with a mistake, which the log tells.
AnyPreference* FindFor(const PreferencesOverride::OverridePreference& entry) {
    AnyPreference* preference = Preferences::FindOrAdd(entry.preferenceName);
    return preference && IsValueOf(entry.preferenceName, entry.preferenceValue) ? preference : nullptr;
}

} // namespace

void PreferencesOverride::SetCustomPreferences() const {
    // What has been set once is stored: an own preference must be known before the stored values are read.
    for (auto& entry : overrideCustomPreferences) Preferences::FindOrAdd(entry.preferenceName);
    for (auto& entry : customPreferences) {
        AnyPreference* preference = FindFor(entry);
        if (!preference) continue;
        Log::Info("[PreferencesOverride SetCustomPreferences] Override: {}", Described(entry));
        // What applies at every start is not stored: it ends with the edition that asks for it.
        preference->SetTextForThisRun(entry.preferenceValue);
    }
}

void PreferencesOverride::OverrideCustomPreferences() const {
    std::set<int> numbers;
    for (auto& entry : overrideCustomPreferences) {
        int number = entry.overrideNumber;
        if (number <= 0) continue;
        if (!numbers.insert(number).second) {
            Log::Error("[PreferencesOverride Override] Override: {} Entry: {} already exists in overrideEntries! Make "
                       "sure numbers are different.",
                       Described(entry), number);
            continue;
        }
        AnyPreference* preference = number > preferences.lastOverrideEntry.Get() ? FindFor(entry) : nullptr;
        if (!preference) continue;
        Log::Info("[PreferencesOverride Override] Override: {} Entry: {}", Described(entry), number);
        preference->SetText(entry.preferenceValue);
        if (entry.preferenceName == preferences.gazeMode.name) preferences.keepGazeMode.Set(true);
        preferences.lastOverrideEntry.Set(number);
    }
}

void PreferencesOverride::ForceCustomPreferences() const {
    for (auto& entry : forceCustomPreferences)
        if (AnyPreference* preference = FindFor(entry)) preference->SetTextForThisRun(entry.preferenceValue);
}

} // namespace lumora
