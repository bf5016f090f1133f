#include "foundation/preferences/PreferencesOverride.h"

#include "engine/base/Log.h"
#include "foundation/preferences/Preferences.h"

#include <set>

namespace lumora {

namespace {

std::string Described(const PreferencesOverride::OverridePreference& entry) {
    return entry.preferenceName + " Value: " + Preferences::ForLog(entry.preferenceName, entry.preferenceValue);
}

/// What applies at every start is not stored: it ends with the edition that asks for it.
void Apply(const PreferencesOverride::OverridePreference& entry) {
    if (AnyPreference* preference = Preferences::FindOrAdd(entry.preferenceName))
        preference->SetTextForThisRun(entry.preferenceValue);
}

} // namespace

void PreferencesOverride::SetCustomPreferences() const {
    for (auto& entry : customPreferences) {
        Log::Info("[PreferencesOverride SetCustomPreferences] Override: {}", Described(entry));
        Apply(entry);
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
        if (number <= preferences.lastOverrideEntry.Get()) continue;
        Log::Info("[PreferencesOverride Override] Override: {} Entry: {}", Described(entry), number);
        if (AnyPreference* preference = Preferences::FindOrAdd(entry.preferenceName))
            preference->SetText(entry.preferenceValue);
        if (entry.preferenceName == preferences.gazeMode.name) preferences.keepGazeMode.Set(true);
        preferences.lastOverrideEntry.Set(number);
    }
}

void PreferencesOverride::ForceCustomPreferences() const {
    for (auto& entry : forceCustomPreferences) Apply(entry);
}

} // namespace lumora
