#pragma once

#include "engine/base/KeyValueStore.h"
#include "foundation/Customization.h"
#include "foundation/EventManager.h"
#include "foundation/Preferences.h"
#include "foundation/ServerSettings.h"
#include "foundation/StorageManager.h"
#include "support/TemporaryFolder.h"

namespace lumora {

/// A device on which the program has never run: empty stores and folders, the default edition.
class FreshDevice {
public:
    FreshDevice() {
        Folders::SetData(folder.Get());
        SecretStore::UseFileOnly(true);
        StorageManager::persistentDataPath = StorageManager::settingsPath = folder.Get().string() + "/";
        Restart();
    }
    ~FreshDevice() {
        Restart();
        StorageManager::persistentDataPath = StorageManager::settingsPath = StorageManager::appStatePath = {};
        Folders::SetData({});
    }
    /// Only what lies in stores and files stays. The edition has to be set again.
    void Restart() {
        KeyValueStore::Close();
        Preferences::Reset();
        EventManager::Reset();
        Customization::Get().Reset();
        ServerSettings::Settings = {};
        ServerSettings::onSettingsParsed.RemoveAll();
    }

    Path operator/(const Path& name) const { return folder / name; }

private:
    TemporaryFolder folder;
};

} // namespace lumora
