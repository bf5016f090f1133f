#pragma once

#include "engine/scene/Component.h"
#include "foundation/edition/SettingsClass.h"

#include <string>
#include <vector>

namespace lumora {

/// Logs the places for files on this device: the user's folders, the folders on cards, what is in the folders where
/// cards appear, and the drives.
class StorageTests : public Component, public SettingsClass {
public:
    using SettingsClass::SettingsClass;
    void Start() override;

    SETTING(std::vector<std::string>, folders, (std::vector<std::string>{"/media", "/run/media", "/mnt"}),
            "folders whose own folders are named");

private:
    Routine TestStorage();
};

} // namespace lumora
