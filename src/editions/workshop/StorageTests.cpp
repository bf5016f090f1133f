/*
 * Waits a few seconds after the start and then logs what storage the device offers, all in one job
 * on a worker. The helpers gather or log one kind of place each, and a folder that can't be opened
 * becomes a log line instead of ending the job.
 */
#include "editions/workshop/StorageTests.h"

#include "engine/base/Log.h"
#include "engine/base/Workers.h"
#include "foundation/storage/StorageManager.h"

#include <mntent.h>

#include <memory>

namespace lumora {

namespace {

/// Prefers a memory card if there is one.
std::string ExternalFilesFolder(const StorageVolumes& device) {
    std::vector<std::string> found = device.removable;
    // The shared folder goes to the front, so the last entry is a removable one if there is any.
    // With shared "/a" and removable "/b" and "/c", the result is "/c"; without removable ones it
    // is "/a".
    if (!device.shared.empty()) found.insert(found.begin(), device.shared);
    for (auto& folder : found) Log::Info("[ANDROID] EXT DIR FOUND: {}", folder);
    return found.empty() ? "" : found.back();
}

struct Drive {
    std::string name, root;
};

/// Mounted drives without pseudo file systems such as /proc. In a container, the root may have no device.
std::vector<Drive> MountedDrives() {
    std::vector<Drive> drives;
    std::unique_ptr<std::FILE, int (*)(std::FILE*)> mounts(setmntent("/proc/self/mounts", "r"), endmntent);
    // If the list can't be opened, the loop doesn't run. getmntent reuses its buffer, so the texts
    // are copied. "/dev/sda1" has a slash and is kept, "proc" is dropped, and "overlay" is kept if
    // mounted at "/".
    while (mntent* mount = mounts ? getmntent(mounts.get()) : nullptr)
        if (std::string name = mount->mnt_fsname, root = mount->mnt_dir; root == "/" || name.find('/') != name.npos)
            drives.push_back({name, root});
    return drives;
}

void ListFolders(const std::string& folder) {
    // Entries have their own error code, so one that can't be examined is passed over and doesn't
    // make the whole folder look unreadable.
    std::error_code problem, unreadable;
    std::string found;
    for (auto& entry : std::filesystem::directory_iterator(folder, problem))
        if (entry.is_directory(unreadable)) found += entry.path().string() + " ";
    if (problem)
        Log::Info("[TESTSTORAGE A] Error trying {}: {}", folder, problem.message());
    else
        Log::Info("[TESTSTORAGE A] Folders in {}: {}", folder, found);
}

} // namespace

void StorageTests::Start() { StartRoutine(TestStorage()); }

/// Runs on a worker, because a drive that doesn't answer would block the program.
Routine StorageTests::TestStorage() {
    constexpr double whenAllIsQuiet = 3;
    co_await Seconds(whenAllIsQuiet);
    // The list is copied into the job, so the worker doesn't depend on this component still
    // existing.
    co_await Workers::Run([folders = folders](std::stop_token) {
        StorageVolumes device = StorageVolumes::OfDevice();
        Log::Info("[STORAGETEST] GetAndroidExternalStoragePath  : {}", device.shared);
        Log::Info("[TESTSTORAGE] [ANDROID] GetAndroidContextExternalFilesDir: {}", ExternalFilesFolder(device));
        for (auto& folder : folders) ListFolders(folder);
        for (auto& [name, root] : MountedDrives()) Log::Info("[TESTSTORAGE C] Drive: {} Root: {}", name, root);
        return true;
    });
}

} // namespace lumora
