#include "library/StorageIndex.h"

#include "content/DownloadManager.h"
#include "content/TourFile.h"
#include "engine/base/DiscardedFolders.h"
#include "engine/base/Log.h"
#include "engine/base/Texts.h"
#include "engine/base/Workers.h"
#include "foundation/language/LanguageTools.h"
#include "foundation/storage/Addresses.h"
#include "foundation/storage/StorageManager.h"
#include "library/TourAddress.h"
#include "library/TourMemory.h"
#include "library/TourPackage.h"
#include "state/tour/NodeState.h"
#include "state/tour/TourState.h"

#include <algorithm>

namespace lumora {

namespace {

namespace files = std::filesystem;

constexpr size_t firstPages = 24, allTours = SIZE_MAX;

/// The folders that may contain tours.
std::vector<Path> Shelves() {
    std::vector<Path> shelves;
    for (const std::string& content : {StorageManager::internalStoragePath, StorageManager::externalStoragePath})
        if (!content.empty())
            for (auto* folder : {"", StorageIndex::toursFolder, StorageIndex::packagesFolder})
                shelves.emplace_back(content + folder);
    return shelves;
}

/// In the order of their names.
std::vector<std::string> FoldersOn(const std::vector<Path>& shelves) {
    std::vector<std::pair<std::string, std::string>> byName;
    std::error_code ignored;
    for (const Path& shelf : shelves)
        for (files::directory_iterator entry(shelf, ignored), end; entry != end; entry.increment(ignored)) {
            std::string name = entry->path().filename().string();
            bool passedOver = name.starts_with('.') || name.ends_with(".part") ||
                              std::ranges::find(shelves, entry->path()) != shelves.end();
            if (!passedOver && entry->is_directory(ignored))
                byName.emplace_back(SortingKey(name), entry->path().string());
        }
    std::ranges::sort(byName);
    std::vector<std::string> folders;
    for (auto& [name, folder] : byName) folders.push_back(std::move(folder));
    return folders;
}

TourList FindToursOn(const std::vector<Path>& shelves, size_t most, std::stop_token stop = {}) {
    TourList tours;
    auto add = [&](const Path& file, const std::string& folder) {
        if (file.empty()) return;
        TourXml tour;
        tour.xmlFile = "file://" + file.string();
        tour.storedIn = folder;
        tours[tour.xmlFile] = tour;
    };
    for (const Path& shelf : shelves) add(TourFileIn(shelf), {});
    for (const std::string& folder : FoldersOn(shelves)) {
        if (tours.Size() >= most || stop.stop_requested()) break;
        add(TourFileBelow(folder), folder);
    }
    return tours;
}

/// Deletes the files of removed tours, also those that an earlier run has left, and old caches.
bool RemoveDeleted(std::vector<Path> shelves) {
    shelves.push_back(Folders::Data());
    for (const Path& shelf : shelves) DiscardedFolders::DeleteFrom(shelf);
    return true;
}

} // namespace

void StorageIndex::Refresh() {
    listing.Stop();
    listing = StartRoutine(List());
}

void StorageIndex::FoldersChanged() {
    if (listed || listing.Running()) Refresh();
}

Routine StorageIndex::List() {
    std::vector<Path> shelves = Shelves();
    for (size_t most = TourLists::xmlFilesStorage.Empty() ? firstPages : allTours;; most = allTours) {
        auto find = [shelves, most](std::stop_token stop) { return FindToursOn(shelves, most, stop); };
        JobResult<TourList> found = co_await Workers::Run(std::move(find));
        if (!found) Log::Error("[StorageIndex] The folder of tours can't be read: {}", found.error);
        TourLists::xmlFilesStorage = found ? std::move(*found) : TourList();
        bool whole = TourLists::xmlFilesStorage.Size() < most;
        listed = true;
        onListed();
        if (whole) break;
    }
    co_await Workers::Run([shelves](std::stop_token) { return RemoveDeleted(shelves); });
    if (std::exchange(deletes, false)) onDeleted();
}

Path StorageIndex::OwnFolder() {
    std::error_code ignored;
    return files::weakly_canonical(Folders::Assets() / "tours", ignored);
}

const TourList& StorageIndex::OwnTours() {
    if (!ownTours.Empty()) return ownTours;
    TourList found = FindToursOn({OwnFolder()}, allTours);
    for (bool sample : {true, false})
        for (auto& [address, tour] : found)
            if ((Path(tour.storedIn).filename() == sampleTour) == sample) ownTours[address] = tour;
    return ownTours;
}

bool StorageIndex::IsGone(std::string_view address) {
    // Only the player's own folder is looked into: the others may be far away, and slow.
    return address.starts_with("file://" + (OwnFolder() / "").string()) && LocalFileMissing(address);
}

bool StorageIndex::CanDelete(std::string_view address) {
    const TourXml* tour = TourLists::xmlFilesStorage.Find(address);
    if (!tour || tour->storedIn.empty()) return false;
    auto holds = [&](const std::string& path) { return IsPathAllowed(path, tour->storedIn); };
    bool open = NodeState::tourLoaded && TourState::currentTourXml.starts_with("file:") &&
                holds(GetLocalUrl(TourState::currentTourXml));
    return !open && !holds(Folders::Data().string()) && !holds(Folders::Assets().string());
}

std::string StorageIndex::Delete(const std::string& address) {
    if (!CanDelete(address)) return LanguageTools::GetTranslation("MainMenu/StillOpen");
    std::error_code ignored;
    Path listedAs = TourLists::xmlFilesStorage.Find(address)->storedIn;
    bool isLink = files::is_symlink(listedAs, ignored);
    auto marker = isLink ? std::nullopt : ReadFile(listedAs / DownloadManager::packageMarker);
    // When the tour lies one folder deeper, only that folder is deleted: files beside it belong to the user.
    Path folder = marker || isLink ? listedAs : Path(GetLocalUrl(address)).parent_path();
    if (auto problem = DiscardedFolders::SetAside(folder, listedAs.parent_path()); !problem.empty()) {
        Log::Warning("[StorageIndex] {} is not deleted: {}", folder.string(), problem);
        return LanguageTools::GetTranslation("Reason/NotDeleted");
    }

    // The marker stays: without it the package would be installed again.
    if (marker) {
        WriteFile(listedAs / DownloadManager::packageMarker, *marker);
    } else {
        files::remove(listedAs, ignored);
        TourPackage::NoteDeleted(listedAs);
    }
    Log::Info("[StorageIndex] Deleted: {}", folder.string());
    TourLists::xmlFilesStorage.Remove(address);
    TourMemory::Forget(address);
    deletes = true;
    Refresh();
    return {};
}

} // namespace lumora
