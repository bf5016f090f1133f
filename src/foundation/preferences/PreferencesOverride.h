#pragma once

#include "foundation/edition/SettingsClass.h"

#include <string>
#include <vector>

namespace lumora {

/// Preferences that the edition sets on its users' devices. They are applied while the preferences start.
class PreferencesOverride : public SettingsClass {
public:
    using SettingsClass::SettingsClass;

    struct OverridePreference : SettingsClass {
        using SettingsClass::SettingsClass;
        SETTING(std::string, preferenceName, "", "the preference's key");
        SETTING(std::string, preferenceValue, "", "its value as text");
        SETTING(int, overrideNumber, 0, "counts up with every new entry of overrideCustomPreferences");
    };

    SETTING(std::vector<OverridePreference>, customPreferences, {},
            "hold at every start, in place of what the device has stored");
    SETTING(std::vector<OverridePreference>, overrideCustomPreferences, {},
            "set once on each device, in the order of their numbers; users can change them");
    SETTING(std::vector<OverridePreference>, forceCustomPreferences, {},
            "hold at every start, whatever the two others say");

    void SetCustomPreferences() const;
    /// Applies the entries with a higher number than the last one that this device has got.
    void OverrideCustomPreferences() const;
    void ForceCustomPreferences() const;
};

} // namespace lumora
