#pragma once

#include "engine/base/Event.h"

#include <cstdint>
#include <string>
#include <vector>

namespace lumora {

/// Places of this device beside the program's own folder.
struct StorageVolumes {
    /// Where users look for their files.
    std::string shared;
    /// Cards and sticks.
    std::vector<std::string> removable;

    static StorageVolumes OfDevice();
};

/// Where tours, settings and logs lie on this device. Paths have "/" between names and at the end; empty: none.
class StorageManager {
public:
    /// The program's own folder.
    static inline std::string persistentDataPath;
    /// The users' tours, on the device and on a card; the one in use, also as users know it.
    static inline std::string internalStoragePath, externalStoragePath;
    static inline bool internalFound = false, externalFound = false;
    static inline std::string preferredStoragePath, preferredStoragePathText;
    /// Results and reports; the settings file; what must outlive a new installation.
    static inline std::string configPath, settingsPath, appStatePath;

    /// Finds the folders and makes what is missing. Before the preferences are read.
    static void Init(const StorageVolumes& volumes = StorageVolumes::OfDevice());
    /// Whether so many megabytes are free for tours, and 100 to spare.
    static bool CheckSpace(int64_t megabytes);
    /// The same question, to be asked on any thread.
    static std::function<bool(int64_t megabytes)> SpaceCheck();
    /// Tells the user when not even those are free, unless they have asked not to be told again.
    static void WarnWhenFull();

    /// Asks the user for another folder for tours.
    static void PickFolder();
    /// Uses this folder for tours from now on, after a restart too.
    static void SetFolder(const std::string& folder);
    static inline Event<> OnStorageChanged;
};

} // namespace lumora
