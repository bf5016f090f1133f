#pragma once

#include "library/settings/SettingsPage.h"

namespace lumora {

struct SettingsSection {
    /// The name that users see is the term "Settings/" + name.
    std::string name;
    void (*fill)(SettingsPage& page);
};

/// Adds a section from a folder above. It comes after the one on tours.
void AddSettingsSection(SettingsSection section);

/// All sections of the settings, in the order of the list.
std::vector<SettingsSection> SettingsSections();

} // namespace lumora
