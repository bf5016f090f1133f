#pragma once

#include "library/settings/SettingsPage.h"

namespace lumora {

struct SettingsSection {
    /// People read the term "Settings/" + name.
    std::string name;
    void (*fill)(SettingsPage& page);
};

/// One of a folder that stands higher in the house. It comes after the one on tours.
void AddSettingsSection(SettingsSection section);

/// All that a user can set, in the order of the list.
std::vector<SettingsSection> SettingsSections();

} // namespace lumora
