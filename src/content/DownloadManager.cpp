/*
 * Downloads packages one after another and unpacks them if asked. DownloadAndUnpack works out the
 * target paths and queues a task; WorkOff hands waiting tasks to Carry, which checks the paths,
 * runs Download and Unpack from a staged folder, then clears old files and moves the package into
 * place. The steps speak through the task's State: it reaches Downloaded or Unpacked only on
 * success, and Carry judges the outcome from it. Cancelling sets a flag that the running steps
 * look at.
 */
#include "content/DownloadManager.h"

#include "LUMO-Zip/StagedFolder.h"
#include "engine/base/Json.h"
#include "engine/base/Log.h"
#include "engine/base/Texts.h"
#include "engine/net/Http.h"
#include "engine/scene/Object.h"
#include "foundation/storage/Addresses.h"
#include "foundation/storage/StorageManager.h"

#include <nlohmann/json.hpp>

namespace lumora {

namespace {

std::string WithLastSlash(const std::string& path) {
    return path.empty() ? path : (Path(path) / "").lexically_normal().string();
}

std::string PackageName(std::string_view address, std::string_view fallback) {
    std::string path(address.substr(0, address.find_first_of("?#")));
    // Where only a server's name follows "://", the last slash belongs to that sign and there is
    // no file name. Otherwise tours/a%20b.zip?x=1 is cut to tours/a%20b.zip, whose last part
    // unescapes to "a b.zip". A name without an extension gives way to the fallback.
    bool namesFile = path.rfind('/') > path.find("://") + 2;
    for (auto& name : {namesFile ? UnescapeUrl(path.substr(path.rfind('/') + 1)) : "", std::string(fallback)})
        if (Path plain = RemoveInvalidFileNameChars(name); plain.has_extension()) return plain.string();
    return "package.zip";
}

std::vector<std::string> FoldersForContent() {
    return {StorageManager::internalStoragePath, StorageManager::externalStoragePath,
            StorageManager::persistentDataPath};
}

/// The content folder in which a path lies; empty for none. The folder for tours may lie within the private one, and
/// comes first.
std::string ContentFolderOf(const std::string& path) {
    for (auto& folder : FoldersForContent())
        if (Path(path).is_absolute() && IsPathAllowed(path, folder)) return folder;
    return {};
}

bool LiesWithContent(const std::string& path) { return !ContentFolderOf(path).empty(); }

/// Whether a folder may be emptied: its name may come from an address.
bool MayBeEmptied(const std::string& folder) {
    std::vector<std::string> kept{StorageManager::configPath, StorageManager::settingsPath,
                                  StorageManager::appStatePath};
    for (auto& own : FoldersForContent())
        if (!own.empty()) kept.insert(kept.end(), {own, own + "Autostart/", own + "Tours/", own + "Packages/"});
    // Asks whether a kept folder lies in the given one, not the reverse: a content folder is
    // refused because its Tours/ lies in it, while the folder of a single tour within Tours/ can
    // pass.
    return LiesWithContent(folder) &&
           std::ranges::none_of(kept, [&](auto& own) { return !own.empty() && IsPathAllowed(own, folder); });
}

/// Empties the folder, but keeps the folders that lead to the unpacked package.
void EmptyFolder(const Path& folder, const std::string& unpacked) {
    // With Alps/ to be emptied and the package unpacked in Alps/new/, old files in Alps/ go,
    // Alps/new is entered because it leads to the package, and this test then returns before its
    // content is touched.
    if (!std::filesystem::is_directory(folder) || IsPathAllowed(folder.string(), unpacked)) return;
    for (auto& entry : std::filesystem::directory_iterator(folder))
        if (!unpacked.empty() && IsPathAllowed(unpacked, entry.path().string()))
            EmptyFolder(entry, unpacked);
        else
            std::filesystem::remove_all(entry);
}

/// A staged folder beside those of other players that download at the same time.
std::unique_ptr<StagedFolder> OwnStagedFolder(const std::string& content) {
    // Tries Download, Download-2, Download-3 and so on while the folder is busy; other errors go
    // to the caller. The content path must end in a slash, as the name is joined to it as text.
    for (int number = 1;; number++) try {
            std::string name = number == 1 ? "Download" : fmt::format("Download-{}", number);
            return std::make_unique<StagedFolder>(content + name);
        } catch (const std::filesystem::filesystem_error& error) {
            if (error.code() != std::errc::device_or_resource_busy) throw;
        }
}

} // namespace

void DownloadTask::CancelDownload() {
    cancelled = true;
    // A waiting task shows Canceled at once but stays in the queue until WorkOff skips it. A
    // running one keeps its state until Carry has tidied up.
    if (State == DownloadState::Queued) State = DownloadState::Canceled;
    if (unpacking) unpacking->Cancel();
}

DownloadTaskPtr DownloadManager::DownloadAndUnpack(Address address, std::string_view destination,
                                                   std::string_view fallbackFileName, std::string_view unpackFolder) {
    auto task = std::make_shared<DownloadTask>();
    task->Url = std::move(address);
    task->ZipDestination = WithLastSlash(GetLocalUrl(unpackFolder));
    task->DestinationFile = GetLocalUrl(destination);
    // The destination is a folder if it equals the unpacking folder or has no extension:
    // Tours/Alps then takes the package as Tours/Alps/a.zip, and is emptied once a new package is
    // whole. The comparison also covers a folder with a dot in its name, such as Alps.v2.
    if (std::string folder = WithLastSlash(task->DestinationFile);
        folder == task->ZipDestination || !Path(task->DestinationFile).has_extension()) {
        task->destinationFolder = folder;
        task->DestinationFile = folder + PackageName(task->Url.Text(), fallbackFileName);
    }
    // Looks only at waiting tasks, so an address that is being downloaded right now can be queued
    // again. The refused task is returned all the same, but is never carried out.
    if (task->Url.Empty() || GetTaskForUrl(task->Url, false, true, false)) {
        Log::Warning("[DownloadManager] Not queued, for it is empty or waits already: {}", task->Url.ForLog());
        return task;
    }

    DownloadManager& self = Instance() ? *Instance() : Object::Create("DownloadManager").Add<DownloadManager>();
    task->State = DownloadState::Queued;
    self.tasks.push_back(task);
    self.queue.push_back(task);
    if (!self.working.Running()) self.working = self.StartRoutine(self.WorkOff());
    return task;
}

DownloadTaskPtr DownloadManager::GetTaskForUrl(const Address& address, bool searchCurrent, bool searchQueue,
                                               bool searchAll) {
    DownloadManager* self = Instance();
    if (!self || address.Empty()) return nullptr;
    if (searchCurrent && self->current && self->current->Url == address) return self->current;
    for (auto& task : self->queue)
        if (searchQueue && task->Url == address && !task->cancelled) return task;
    for (auto& task : self->tasks)
        if (searchAll && task->Url == address) return task;
    return nullptr;
}

Routine DownloadManager::WorkOff() {
    while (!queue.empty()) {
        // This frame gives the caller time to add listeners to the returned task. Tasks leave the
        // queue only below, so front() still exists after the wait.
        co_await NextFrame();
        current = std::move(queue.front());
        queue.pop_front();
        if (!current->cancelled) co_await Carry(*current);
        current = nullptr;
    }
}

Routine DownloadManager::Carry(DownloadTask& task) {
    using enum DownloadState;
    task.State = Downloading;
    if (!LiesWithContent(task.DestinationFile) ||
        (!task.destinationFolder.empty() && !MayBeEmptied(task.destinationFolder)) ||
        (!task.ZipDestination.empty() && !LiesWithContent(task.ZipDestination)))
        co_return Fail(task, {Failure::Kind::OutsideFolder, "The package may not be put there"});

    // The package waits on the disk on which it will lie, under a name by which the next start finds and removes it if
    // the program is killed.
    std::unique_ptr<StagedFolder> staging;
    try {
        staging = OwnStagedFolder(ContentFolderOf(task.DestinationFile));
    } catch (const std::filesystem::filesystem_error& error) {
        co_return Fail(task, Failure::OfSystem(error.code().value()));
    }
    Path file = staging->Folder() / "package";
    co_await Download(task, file);
    bool unpacks = !task.ZipDestination.empty();
    if (task.State == Downloaded && unpacks) {
        // The package still lies in the staged folder at this moment. Without unpacking, the event
        // comes only after the move to the destination.
        task.DownloadComplete(task);
        co_await Unpack(task, file);
    }

    bool whole = task.State == (unpacks ? Unpacked : Downloaded);
    // The order matters: old files go only once the new package is whole, and before the move, or
    // the package would be removed along with them. The staged folder goes last, as the package is
    // moved out of it.
    auto tidied = co_await Workers::Run([whole, file, old = task.destinationFolder, unpacked = task.ZipDestination,
                                         place = Path(task.DestinationFile),
                                         keep = !unpacks || !task.DeleteAfterUnpack](std::stop_token) {
        if (whole && !old.empty()) EmptyFolder(old, unpacked);
        if (whole && keep) {
            std::filesystem::create_directories(place.parent_path());
            std::filesystem::rename(file, place);
        }
        return std::filesystem::remove_all(file.parent_path());
    });

    // A cancel that comes after the work is whole changes nothing, and the task can still end as
    // Complete. During the download a cancel raises no event; during unpacking it raises
    // UnpackFailed with an empty failure.
    if (!whole && task.cancelled) {
        bool wasUnpacking = std::exchange(task.State, Canceled) == Unpacking;
        task.ErrorMessage = {};
        if (wasUnpacking) task.UnpackFailed(task, {});
    } else if (!whole || !tidied) {
        Fail(task, whole ? tidied.error : task.ErrorMessage);
    } else {
        task.State = Complete;
        (unpacks ? task.UnpackComplete : task.DownloadComplete)(task);
    }
}

Routine DownloadManager::Download(DownloadTask& task, Path file) {
    auto answer = Http::Send({.address = task.Url, .intoFile = file, .onProgress = [&task](int64_t done, int64_t all) {
                                  if (all > 0) task.DownloadProgress(task, float(double(done) / double(all)));
                              }});
    co_await Until([&] { return answer.Ready() || task.cancelled; });
    if (task.cancelled) co_return;
    task.ErrorMessage = answer.Value().error;
    if (answer.Value().Ok()) task.State = DownloadState::Downloaded;
}

Routine DownloadManager::Unpack(DownloadTask& task, Path file) {
    task.State = DownloadState::Unpacking;
    ZipExtractOptions options;
    options.ReplaceTarget =
        !task.destinationFolder.empty() && IsPathAllowed(task.ZipDestination, task.destinationFolder);
    options.BeforeMovingIn = [file, address = task.Url.ForLog()](const Path& unpacked) {
        Json marker{{"address", address}, {"size", std::filesystem::file_size(file)}, {"time", std::time(nullptr)}};
        Failure error;
        if (!WriteFile(unpacked / packageMarker, WriteJson(marker), &error))
            throw ZipException(ZipErrorKind::Io, error);
    };
    // A target that may not be emptied, such as a content folder itself, gets no marker file.
    if (!MayBeEmptied(task.ZipDestination)) options.BeforeMovingIn = nullptr;
    task.unpacking = ZipManager::DecompressZipFile(
        file.string(), task.ZipDestination, {}, {}, {},
        [task = current](float fraction) { task->UnpackProgress(*task, fraction); }, std::move(options));
    // A listener of DownloadComplete may have cancelled before unpacking existed, when
    // CancelDownload had nothing to stop.
    if (task.cancelled) task.unpacking->Cancel();
    co_await Until([&] { return task.unpacking->State >= ZipState::Finished; });
    task.ErrorMessage = task.unpacking->ErrorMessage;
    // On failure State stays Unpacking, by which Carry and Fail know to raise UnpackFailed.
    if (std::exchange(task.unpacking, nullptr)->State == ZipState::Finished) task.State = DownloadState::Unpacked;
}

void DownloadManager::Fail(DownloadTask& task, Failure reason) {
    // Relies on the order of DownloadState, so that a package whose tidying failed after it was
    // unpacked also reports through UnpackFailed.
    bool wasUnpacking = std::exchange(task.State, DownloadState::Failed) >= DownloadState::Unpacking;
    task.ErrorMessage = reason;
    Log::Info("[DownloadManager] {}: {}", task.Url.ForLog(), reason);
    (wasUnpacking ? task.UnpackFailed : task.DownloadFailed)(task, reason);
}

} // namespace lumora
