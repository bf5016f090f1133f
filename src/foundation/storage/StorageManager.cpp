#include "foundation/storage/StorageManager.h"

#include "engine/base/Files.h"
#include "engine/base/KeyValueStore.h"
#include "engine/base/Log.h"
#include "engine/base/System.h"
#include "foundation/edition/Customization.h"
#include "foundation/edition/LumoraConfig.h"
#include "foundation/language/LanguageTools.h"
#include "foundation/ports/AppInfo.h"
#include "foundation/ports/Dialogs.h"
#include "foundation/preferences/Preferences.h"
#include "foundation/storage/Addresses.h"
#include "foundation/storage/EarlierResults.h"
#include "foundation/storage/FolderDialog.h"
#include "foundation/values/TimeTexts.h"

#include <glib.h>

#include <system_error>

namespace lumora {

namespace {

constexpr const char* ChosenFolder = "StoragePath";

std::string AsFolder(const Path& path) {
    std::string folder = path.generic_string();
    return folder.empty() || folder.ends_with('/') ? folder : folder + "/";
}

bool Exists(const std::string& path) {
    std::error_code problem;
    return !path.empty() && std::filesystem::exists(path, problem);
}

/// Makes the folder if necessary, and tells whether it exists.
bool MakeFolder(const std::string& folder) {
    std::error_code problem;
    std::filesystem::create_directories(folder, problem);
    if (Exists(folder)) return true;
    Log::Error("[StorageManager] Error creating folder: {}: {}", folder, problem.message());
    return false;
}

bool IsWritable(const std::string& folder) {
    std::string probe = folder + ".lumo-write-probe";
    Failure problem;
    bool written = WriteFile(probe, "", &problem);
    if (!written) Log::Error("[StorageManager] Write probe failed in {}: {}", folder, problem);
    std::error_code ignored;
    std::filesystem::remove(probe, ignored);
    return written;
}

/// Makes the folder for data that must outlive a new installation, beside the tours.
void MakeAppStateFolder(const std::string& base, const std::string& tours) {
    const std::string& name = Customization::Get().appSettings.localSettingsSubFolder;
    std::string folder = name.empty() ? tours : base + name + "/";
    if (MakeFolder(folder) && IsWritable(folder)) StorageManager::appStatePath = folder;
}

/// The users' tours in a base folder, made when missing; empty when that can't be.
std::string MakeTourFolder(std::string base) {
    auto& settings = Customization::Get().appSettings;
    if (LumoraConfig::Get().buildForBrand == XRDeviceBrand::Quest && settings.useManagedFilesOnQuest)
        base += "Managed Files/";
    std::string tours = base + settings.localStorageSubFolder + "/";
    bool isNew = !Exists(tours);
    if (!MakeFolder(tours)) return {};
    if (settings.autoStart) MakeFolder(tours + "Autostart/");
    if (isNew) WriteFile(tours + ".nomedia", ""); // a photo gallery must not list the tours' tiles
    MakeAppStateFolder(base, tours);
    return tours;
}

/// Whether somebody has put tours into this base folder: the program itself makes only empty folders there.
bool HasTours(const std::string& base) {
    std::error_code problem;
    for (auto& entry :
         std::filesystem::directory_iterator(base + Customization::Get().appSettings.localStorageSubFolder, problem))
        if (entry.is_directory(problem) && !std::filesystem::is_empty(entry.path(), problem)) return true;
    return false;
}

std::string FindInternal(const StorageVolumes& volumes) {
    auto& settings = Customization::Get().appSettings;
    std::string tours, shared = AsFolder(volumes.shared);
    bool inDocuments = settings.useWindowsDocuments && !settings.useHiddenStorage && Exists(shared);
    // The documents may have got their folder only after the tours.
    bool stay = HasTours(StorageManager::persistentDataPath) && !HasTours(shared);
    if (inDocuments && !stay) tours = MakeTourFolder(shared);
    if (tours.empty()) tours = MakeTourFolder(StorageManager::persistentDataPath);
    return tours;
}

/// The memory cards and sticks that were there at the start.
std::vector<std::string> cardsAtStart;

/// On a memory card, only a folder that the user has made there is used; the last card wins.
std::string FindExternal() {
    auto& settings = Customization::Get().appSettings;
    bool forceHidden = settings.currentAndroidTargetLevel >= settings.forceHiddenStorageLevel;
    if (!settings.useExternalStorage || forceHidden) return {};
    std::string found;
    for (auto& card : cardsAtStart) {
        std::string tours = AsFolder(card) + settings.localStorageSubFolder + "/";
        if (Exists(tours) && tours != StorageManager::internalStoragePath) found = tours;
    }
    return found;
}

/// Tours lie on a card if there is one, unless the user has chosen a folder.
void UseFolders(const std::string& chosen) {
    using S = StorageManager;
    S::internalStoragePath = chosen.empty() ? S::usualStoragePath : chosen;
    S::internalFound = !S::internalStoragePath.empty();
    S::externalStoragePath = FindExternal();
    S::externalFound = !S::externalStoragePath.empty();
    bool onCard = S::externalFound && chosen.empty() && !Customization::Get().appSettings.useHiddenStorage;
    S::preferredStoragePath = onCard ? S::externalStoragePath : S::internalStoragePath;
    S::preferredStoragePathText = GetUserPath(S::preferredStoragePath);
}

/// Finds the settings file, which lies directly in a folder or in its "Settings". It may come and go, as with a stick:
/// so it decides where settings and templates are read, but not where anything is kept.
void FindConfiguration() {
    using S = StorageManager;
    const std::string& file = Customization::Get().appSettings.menuSettingsFile;
    bool ownFolder = S::appStatePath != S::internalStoragePath && S::appStatePath != S::preferredStoragePath;
    // The device's own file comes before one that somebody has plugged in.
    for (auto& folder :
         {ownFolder ? S::appStatePath : "", S::persistentDataPath, S::internalStoragePath, S::preferredStoragePath})
        for (auto& settings : {folder + "Settings/", folder})
            if (!folder.empty() && Exists(settings + file)) {
                S::templatesPath = folder;
                S::settingsPath = settings;
                Log::Info("[StorageManager] Settings file found: {}{}", settings, file);
                return;
            }
    S::templatesPath = S::persistentDataPath;
    S::settingsPath = S::preferredStoragePath;
}

/// Moves results here that earlier versions have kept with the tours, at the first start after those. What lies there
/// on a new device, or comes there later, has never been this player's.
void TakeOverEarlierResults() {
    using S = StorageManager;
    constexpr const char* awaitedKey = "EarlierResultsAwaitedIn";
    auto& store = KeyValueStore::Get();
    auto awaited = store.GetText(awaitedKey);
    bool isNewDevice = store.GetInteger("RunCounter").value_or(0) <= 1;
    // The chosen folder may have been missing at that start.
    if (awaited && (awaited->empty() || *awaited != S::internalStoragePath)) return;
    bool isDone = true;
    if (awaited || !isNewDevice) isDone = TakeOverResults(S::internalStoragePath, S::configPath);
    if (!awaited && !isNewDevice) isDone &= TakeOverResults(S::appStatePath, S::configPath);
    // A full disk, for one, leaves them for the next start.
    if (isDone) store.SetText(awaitedKey, S::missingStoragePath);
}

void SaveCopyright() {
    Failure problem;
    std::string text =
        fmt::format("{}\nVersion: {}\n\nCopyright {} {}\n\nLumora, a player for virtual tours\n", AppInfo::appName,
                    AppInfo::appVersion, FormatTime("%Y"), Customization::Get().appSettings.companyName);
    if (!WriteFile(StorageManager::persistentDataPath + "copyright.txt", text, &problem))
        Log::Info("[StorageManager SaveCopyright] Error writing copyright file: {}", problem);
}

} // namespace

StorageVolumes StorageVolumes::OfDevice() {
    StorageVolumes volumes;
    if (const char* documents = g_get_user_special_dir(G_USER_DIRECTORY_DOCUMENTS)) volumes.shared = documents;
    for (Path mounts : {"/media", "/run/media"}) {
        std::error_code problem;
        for (auto& card : std::filesystem::directory_iterator(mounts / g_get_user_name(), problem))
            volumes.removable.push_back(card.path().string());
    }
    return volumes;
}

void StorageManager::Init(const StorageVolumes& volumes) {
    auto& settings = Customization::Get().appSettings;
    appStatePath.clear();
    persistentDataPath = AsFolder(Folders::Data());
    usualStoragePath = FindInternal(volumes);
    cardsAtStart = volumes.removable;
    std::string chosen = KeyValueStore::Get().GetText(ChosenFolder).value_or("");
    // The folder that the user has chosen is used as long as it exists, even when nothing can be written there.
    missingStoragePath = Exists(chosen) ? "" : std::exchange(chosen, {});
    UseFolders(chosen);
    Log::Info("[StorageManager] Tours in: {} Card: {}", internalStoragePath, externalStoragePath);

    FindConfiguration();
    configPath = persistentDataPath;
    TakeOverEarlierResults();
    if (settings.saveCopyrightFile) SaveCopyright();
}

bool StorageManager::CheckSpace(int64_t megabytes) { return SpaceCheck()(megabytes); }

std::function<bool(int64_t)> StorageManager::SpaceCheck() {
    return [folder = preferredStoragePath.empty() ? persistentDataPath : preferredStoragePath](int64_t megabytes) {
        auto free = System::FreeMegabytes(folder);
        if (!free || *free >= megabytes + 100) return true;
        Log::Error("[StorageManager CheckSpace] Not enough free space: {} MB. Needed: {} MB.", *free, megabytes + 100);
        return false;
    };
}

void StorageManager::WarnWhenFull() {
    bool canDelete = Customization::Get().appSettings.menuEnabled && !preferences.hideSettings.Get();
    if (!CheckSpace(0) && canDelete && KeyValueStore::Get().GetInteger("IgnoreStorageWarning").value_or(0) == 0)
        Dialogs::Get().ShowDialog("StorageWarning", {}, {});
}

void StorageManager::PickFolder() {
    if (!FolderDialog::Open(LanguageTools::GetTranslation("Settings/Select folder for tours"), internalStoragePath,
                            SetFolder))
        Dialogs::Get().ShowError(LanguageTools::GetTranslation("Settings/NoFolderDialog"), "");
}

void StorageManager::SetFolder(const std::string& folder) {
    std::string chosen = AsFolder(folder), inside = internalStoragePath, old = preferredStoragePath;
    KeyValueStore::Get().SetText(ChosenFolder, chosen);
    UseFolders(chosen);
    bool wasMissing = !std::exchange(missingStoragePath, {}).empty();
    if (inside == internalStoragePath && old == preferredStoragePath && !wasMissing) return;
    Log::Info("[StorageManager] Storage changed from: {} to: {}", old, preferredStoragePath);
    OnStorageChanged();
}

} // namespace lumora
