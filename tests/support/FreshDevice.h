#pragma once

#include "engine/base/KeyValueStore.h"
#include "engine/base/SecretStore.h"
#include "foundation/edition/Customization.h"
#include "foundation/ports/EventManager.h"
#include "foundation/preferences/Preferences.h"
#include "foundation/preferences/ServerSettings.h"
#include "foundation/storage/StorageManager.h"
#include "support/TestWorld.h"

namespace lumora {

/// A device on which the program has never run, with empty stores and folders and the default edition.
class FreshDevice : public TestWorld {
public:
    FreshDevice() {
        SecretStore::UseFileOnly(true);
        StorageManager::persistentDataPath = StorageManager::settingsPath = StorageManager::templatesPath =
            Folders::Data().string() + "/";
        Restart();
    }
    ~FreshDevice() {
        Restart();
        StorageManager::persistentDataPath = StorageManager::settingsPath = {};
        StorageManager::templatesPath = StorageManager::appStatePath = {};
    }
    /// Keeps only stores and files. The edition must be set again.
    void Restart() {
        KeyValueStore::Close();
        Preferences::Reset();
        EventManager::Reset();
        Customization::Get().Reset();
        ServerSettings::Settings = {};
        ServerSettings::onSettingsParsed.RemoveAll();
    }
};

} // namespace lumora
