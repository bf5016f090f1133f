#pragma once

#include "engine/base/Event.h"

#include <cstdint>
#include <string>
#include <vector>

namespace lumora {

/// Storage places of this device beside the program's own folder.
struct StorageVolumes {
    /// The folder in which users look for their files.
    std::string shared;
    /// Memory cards and sticks.
    std::vector<std::string> removable;

    static StorageVolumes OfDevice();
};

/// Where tours, settings and logs lie on this device. Paths have "/" between names and at the end; empty: none.
class StorageManager {
public:
    /// The program's own folder.
    static inline std::string persistentDataPath;
    /// The users' tours on the device and on a card; then the folder in use, also in the form that users know.
    static inline std::string internalStoragePath, externalStoragePath;
    static inline bool internalFound = false, externalFound = false;
    static inline std::string preferredStoragePath, preferredStoragePathText;
    /// The users' tours on the device, as long as they choose no other folder.
    static inline std::string usualStoragePath;
    /// The folder that the user has chosen for tours, when it was not there at the start: another one is in use.
    static inline std::string missingStoragePath;
    /// The folders for results and reports, for the settings file, and for data that must outlive a new installation.
    static inline std::string configPath, settingsPath, appStatePath;
    /// The folder below which tours' templates for reports lie.
    static inline std::string templatesPath;

    /// Finds the folders and makes missing ones. Call this before the preferences are read.
    static void Init(const StorageVolumes& volumes = StorageVolumes::OfDevice());
    /// Whether this many megabytes are free for tours, and 100 more.
    static bool CheckSpace(int64_t megabytes);
    /// The same check as a function that any thread may call.
    static std::function<bool(int64_t megabytes)> SpaceCheck();
    /// Warns the user when less than 100 megabytes are free, unless the user has switched this warning off.
    static void WarnWhenFull();

    /// Asks the user for another folder for tours.
    static void PickFolder();
    /// Uses this folder for tours from now on, also after a restart. An empty path stands for the usual one.
    static void SetFolder(const std::string& folder);
    static inline Event<> OnStorageChanged;
};

} // namespace lumora
