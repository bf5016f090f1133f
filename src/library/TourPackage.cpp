#include "library/TourPackage.h"

#include "LUMO-Zip/ZipArchive.h"
#include "content/DownloadManager.h"
#include "content/TourFile.h"
#include "engine/base/Json.h"
#include "engine/base/Texts.h"
#include "engine/net/LocalFile.h"
#include "library/StorageIndex.h"
#include "library/TourAddress.h"

#include <fmt/format.h>
#include <nlohmann/json.hpp>

#include <sys/stat.h>

#include <algorithm>
#include <cmath>
#include <mutex>
#include <optional>
#include <tuple>

namespace lumora {

namespace {

using Moment = std::chrono::system_clock::time_point;

/// What a package has left in the folder for tours.
struct InstalledTour {
    Path folder;
    std::string marker;
    /// Only the marker is left: it remembers that the user does not want this tour.
    bool deleted;
};

/// When the file came to its place or was last written. Unlike its time, a copy does not take that over.
Moment ChangeOf(const Path& file) {
    struct stat about {};
    if (stat(file.c_str(), &about) != 0) return {};
    auto sinceEpoch = std::chrono::seconds(about.st_ctim.tv_sec) + std::chrono::nanoseconds(about.st_ctim.tv_nsec);
    return Moment(std::chrono::duration_cast<Moment::duration>(sinceEpoch));
}

std::string MarkerOf(const Path& archive) {
    std::error_code ignored;
    auto time = std::chrono::file_clock::to_sys(std::filesystem::last_write_time(archive, ignored));
    return WriteJson({{"name", archive.filename().string()},
                      {"size", std::filesystem::file_size(archive, ignored)},
                      {"time", std::chrono::floor<std::chrono::seconds>(time).time_since_epoch().count()}});
}

std::string NameOf(const Path& archive) { return WithJoinedAccents(archive.filename().string()); }

struct Archive {
    std::string name;
    Moment change;
    Path file;
};

/// In the order of their names. Several can have one name, as they lie in two folders or write its accents in two ways:
/// then the newest comes first.
std::vector<Archive> ArchivesIn(std::initializer_list<Path> folders) {
    std::vector<Archive> archives;
    std::error_code ignored;
    for (const Path& folder : folders)
        for (auto& entry : std::filesystem::directory_iterator(folder, ignored))
            if (TourPackage::IsPackage(entry.path()) && entry.is_regular_file(ignored))
                archives.push_back({NameOf(entry), ChangeOf(entry), entry});
    std::ranges::sort(archives, [](const Archive& one, const Archive& other) {
        return std::tie(one.name, other.change) < std::tie(other.name, one.change);
    });
    return archives;
}

std::vector<InstalledTour> InstalledIn(const Path& tours) {
    std::vector<InstalledTour> installed;
    std::error_code ignored;
    for (auto& entry : std::filesystem::directory_iterator(tours, ignored)) {
        auto marker = ReadFile(entry.path() / DownloadManager::packageMarker);
        if (!marker || entry.path().string().ends_with(".part")) continue;
        auto files = std::filesystem::directory_iterator(entry.path(), ignored);
        installed.push_back({entry.path(), *marker, std::distance(begin(files), end(files)) == 1});
    }
    return installed;
}

/// A single folder at the top, with no tour's file beside it.
std::string TopFolderOf(const ZipArchive& archive) {
    std::string top;
    for (const ZipEntry& entry : archive.Entries()) {
        std::string name = entry.name.substr(0, entry.name.find('/'));
        if (LiesAside(name)) continue;
        if (name == entry.name && !entry.isFolder) {
            if (EqualsIgnoringCase(Path(name).extension().string(), ".xml")) return {};
            continue;
        }
        if (!top.empty() && top != name) return {};
        top = name;
    }
    return top;
}

enum class Contents { Tour, Others, Unreadable };

Contents LookInto(TourPackage& package) try {
    ZipArchive archive(package.file);
    package.topFolder = TopFolderOf(archive);
    package.megabytes = int64_t(std::ceil(double(archive.UnpackedSize()) / 1048576));
    bool isTour = std::ranges::any_of(archive.Entries(), [](const ZipEntry& entry) {
        Path name = Path(entry.name).filename();
        return name == "pano.xml" || name == "tour.xml" || name == "gginfo.json";
    });
    return isTour ? Contents::Tour : Contents::Others;
} catch (const ZipException&) {
    return Contents::Unreadable; // Whoever unpacks it learns the reason.
}

/// Whether the folder has this file of an archive, also where it was unpacked without the archive's upper folders.
bool HasFile(const Path& folder, const ZipEntry& file) {
    std::error_code ignored;
    std::string_view name = file.name;
    for (int above = 0; above < 10; above++) { // a hostile archive has thousands
        if (std::filesystem::file_size(folder / name, ignored) == file.size) return true;
        size_t end = name.find('/');
        if (end == name.npos) break;
        name.remove_prefix(end + 1);
    }
    return false;
}

/// Whether the package has nothing new for this folder beside it: the user has unpacked it there, or has packed the
/// folder and gone on working in it. Many exports give their folder the same name, so another one may hold another
/// tour.
bool HoldsTourOf(const TourPackage& package, const Path& folder) try {
    std::error_code ignored;
    Path tour = TourFileBelow(folder);
    if (tour.empty()) return false;
    ZipArchive archive(package.file);
    uint64_t size = std::filesystem::file_size(tour, ignored);
    auto isTour = [&](auto& file) { return file.size == size && Path(file.name).filename() == tour.filename(); };
    if (std::ranges::any_of(archive.Entries(), isTour)) return true;
    if (std::filesystem::last_write_time(package.file, ignored) > std::filesystem::last_write_time(tour, ignored))
        return false;
    // On a memory card it takes minutes to look for thousands of files: those at each 200th part of the bytes tell.
    uint64_t step = archive.UnpackedSize() / 200 + 1, passed = 0, same = 0;
    for (const ZipEntry& file : archive.Entries()) {
        uint64_t before = passed / step, samples = (passed += file.size) / step - before;
        if (samples > 0 && HasFile(folder, file)) same += samples;
    }
    return 2 * same > passed / step;
} catch (const ZipException&) {
    return false;
}

/// The markers of the packages that stay packed also when the user deletes the folder beside them, one a line.
struct {
    std::mutex mutex;
    std::string markers;
} leftPacked;

/// Tells that the user has deleted a folder of his own, and which packages stay packed. Others are still wanted: one
/// may be the new version for which the old one had to go.
Path NoteAbout(const Path& folder) { return folder.parent_path() / ("." + folder.filename().string() + ".deleted"); }

/// When its tour came to lie unpacked beside it, or when the user has deleted it there. Empty: neither is so.
std::optional<Moment> UnpackedBeside(const TourPackage& package, const Path& tours) {
    for (const std::string& name : {package.topFolder, package.file.stem().string()}) {
        Path folder = package.file.parent_path() / name, note = NoteAbout(folder);
        if (name.empty() || folder == tours) continue;
        bool isNoted = ReadFile(note).value_or("").find(package.marker) != std::string::npos;
        if (isNoted && ChangeOf(package.file) < ChangeOf(note)) return ChangeOf(note);
        if (HoldsTourOf(package, folder)) return ChangeOf(TourFileBelow(folder));
    }
    return {};
}

/// Whether that can be told without opening the package, which takes a while with a large one.
bool IsClearlyUpToDate(const InstalledTour& installed, const TourPackage& package) {
    if (installed.marker != package.marker) return false;
    if (installed.deleted) return ChangeOf(package.file) <= ChangeOf(installed.folder / DownloadManager::packageMarker);
    return !TourFileIn(installed.folder).empty();
}

double TimeIn(std::string_view marker) {
    double time = 0;
    if (auto json = ParseJson(marker)) Fill(*json, "time", time);
    return time;
}

/// Whether a newer one of its name was installed while it lay here. That one may have been taken away since.
bool WasReplaced(const TourPackage& package, const InstalledTour& installed) {
    return installed.marker != package.marker && TimeIn(package.marker) <= TimeIn(installed.marker) &&
           ChangeOf(package.file) < ChangeOf(installed.folder / DownloadManager::packageMarker);
}

/// Earlier players have put the archive's top folder into one with the archive's name, where no link finds it.
bool LiesTooDeep(const InstalledTour& installed, const TourPackage& package) {
    std::error_code ignored;
    return !package.topFolder.empty() && std::filesystem::exists(installed.folder / package.topFolder, ignored);
}

/// Beside a user's own folder or another package's, the tour's folder gets a number.
Path FreePlace(const TourPackage& package, const Path& tours, const std::vector<TourPackage>& others) {
    std::string name = WithJoinedAccents(package.topFolder);
    if (name.empty()) name = Replace(Path(NameOf(package.file)).stem().string(), ".part", "-part");
    for (int number = 1;; number++) {
        Path place = tours / (number == 1 ? name : fmt::format("{} {}", name, number));
        std::error_code ignored;
        bool taken =
            place != package.earlierFolder && std::filesystem::exists(std::filesystem::symlink_status(place, ignored));
        if (!taken && !std::ranges::count(others, place, &TourPackage::target)) return place;
    }
}

} // namespace

std::string PackageNameIn(std::string_view marker) {
    std::string name;
    if (auto json = ParseJson(marker)) Fill(*json, "name", name);
    return WithJoinedAccents(name);
}

bool TourPackage::IsPackage(const Path& file) {
    std::string ending = LowerAscii(file.extension().string());
    return (ending == ".vpp" || ending == ".ggpkg" || ending == ".zip") && !file.filename().string().starts_with('.');
}

std::vector<TourPackage> TourPackage::FindNew(const Path& content) {
    Path packages = content / StorageIndex::packagesFolder, tours = content / StorageIndex::toursFolder;
    std::error_code ignored;
    std::filesystem::create_directory(packages, ignored);
    std::vector<TourPackage> found;
    std::vector<InstalledTour> installed = InstalledIn(tours);
    std::string counted;
    for (const Archive& archive : ArchivesIn({packages, content})) {
        if (archive.name == counted) continue;
        TourPackage package{.file = archive.file, .marker = MarkerOf(archive.file)};
        auto earlier =
            std::ranges::find(installed, archive.name, [](auto& tour) { return PackageNameIn(tour.marker); });
        bool known = earlier != installed.end(), upToDate = known && IsClearlyUpToDate(*earlier, package);
        Contents contents = upToDate ? Contents::Tour : LookInto(package);
        // The content folder may be that of all downloads.
        package.mayBeOther = contents != Contents::Tour && archive.file.parent_path() != packages;
        if (package.mayBeOther) {
            if (contents == Contents::Unreadable) found.push_back(std::move(package));
            continue;
        }
        counted = archive.name;
        bool same = known && !earlier->deleted && earlier->marker == package.marker;
        if (upToDate || (same && !LiesTooDeep(*earlier, package))) continue;
        if (auto unpacked = known ? std::nullopt : UnpackedBeside(package, tours)) {
            // What has come later may be a new version.
            std::lock_guard lock(leftPacked.mutex);
            if (ChangeOf(package.file) <= *unpacked && leftPacked.markers.find(package.marker) == std::string::npos)
                leftPacked.markers += package.marker + "\n";
            continue;
        }
        if (known) {
            if (WasReplaced(package, *earlier)) continue;
            package.earlierFolder = earlier->folder;
            package.earlierTour = TourFileBelow(earlier->folder);
        }
        package.target = FreePlace(package, tours, found);
        found.push_back(std::move(package));
    }
    return found;
}

void TourPackage::NoteDeleted(const Path& folder) {
    std::lock_guard lock(leftPacked.mutex);
    if (!leftPacked.markers.empty()) WriteFile(NoteAbout(folder), leftPacked.markers);
}

bool TourPackage::HasChanged() const { return MarkerOf(file) != marker; }

bool TourPackage::IsBeingCopied(Moment now) const {
    // A slow disk or network may pause for a while.
    constexpr std::chrono::seconds longestPause(20);
    auto age = now - ChangeOf(file);
    return HasChanged() || (age >= age.zero() && age < longestPause);
}

} // namespace lumora
