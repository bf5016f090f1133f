/*
 * Keeps a stored map from folder names to catalogues, and decides with it which tour folders the
 * edition may replace or delete. Package addresses are reduced to a folder name first. A folder
 * counts as installed only if it has an entry here and contains the package marker. Entries stay
 * after a deletion; the missing folder is then enough to make IsOwn false.
 */
#include "editions/zor/InstalledTours.h"

#include "content/DownloadManager.h"
#include "engine/base/DiscardedFolders.h"
#include "engine/base/Json.h"
#include "engine/base/KeyValueStore.h"
#include "engine/base/Log.h"
#include "engine/base/Texts.h"
#include "foundation/storage/Addresses.h"
#include "foundation/storage/StorageManager.h"
#include "library/StorageIndex.h"
#include "state/tour/NodeState.h"
#include "state/tour/TourState.h"

#include <nlohmann/json.hpp>

#include <algorithm>
#include <map>
#include <set>

namespace lumora {

namespace {

namespace files = std::filesystem;

/// The stored list of all folders that the edition has filled, with the catalogue of each.
constexpr const char* claimedFolders = "installed_tours";

using Claims = std::map<std::string, std::string>;

Claims Claimed() {
    Claims claims;
    // Content that can't be read gives no claims, so no folder counts as the edition's then.
    if (auto kept = ParseJson(KeyValueStore::Get().GetText(claimedFolders).value_or("{}")); kept && kept->is_object())
        for (auto& [name, catalogue] : kept->items())
            if (catalogue.is_string()) claims[name] = catalogue.get<std::string>();
    return claims;
}

/// The folder name for a package. Empty if its address gives no name that can be used unchanged.
std::string NameOf(std::string_view packageUrl) {
    // The query is cut off before unescaping, so an escaped "?" isn't taken for its start. An
    // address ending in "/My%20Tour.zip?v=2" gives "My Tour".
    std::string path = UnescapeUrl(packageUrl.substr(0, packageUrl.find_first_of("?#")));
    std::string name = Path(path).stem().string();
    // A leading dot is refused too, which covers "..", the name of the parent folder.
    bool plain = name == RemoveInvalidFileNameChars(name) && !name.starts_with('.') && Trim(name) == name;
    return plain ? name : std::string();
}

Path FolderNamed(const std::string& name) { return Path(StorageManager::preferredStoragePath) / name; }

/// Whether the edition has installed this folder. A user may have replaced it since.
bool IsOwn(const std::string& name) {
    std::error_code ignored;
    Path folder = FolderNamed(name);
    // An empty name must fail, because FolderNamed would give the storage folder itself. A link is
    // refused even if its target has the marker.
    return !name.empty() && Claimed().contains(name) && !files::is_symlink(folder, ignored) &&
           files::exists(folder / DownloadManager::packageMarker, ignored);
}

// Only a tour opened from a "file:" address can hold a folder; one opened from the web doesn't
// block a deletion.
bool HoldsOpenTour(const std::string& name) {
    return !name.empty() && NodeState::tourLoaded && TourState::currentTourXml.starts_with("file:") &&
           IsPathAllowed(GetLocalUrl(TourState::currentTourXml), FolderNamed(name).string());
}

bool DeleteNamed(const std::string& name) {
    if (!IsOwn(name) || HoldsOpenTour(name)) return false;
    Path folder = FolderNamed(name);
    std::string problem = DiscardedFolders::SetAside(folder, folder.parent_path());
    if (!problem.empty()) Log::Error("[InstalledTours] {} could not be deleted: {}", folder.string(), problem);
    return problem.empty();
}

void RemoveFiles() {
    if (auto* index = StorageIndex::Instance()) index->Refresh();
}

} // namespace

std::string InstalledTours::FolderFor(std::string_view packageUrl) {
    std::string name = NameOf(packageUrl);
    return name.empty() ? name : FolderNamed(name).string() + "/";
}

bool InstalledTours::Claim(std::string_view packageUrl, const std::string& catalogue) {
    std::string name = NameOf(packageUrl);
    std::error_code problem;
    // The edition's own folder may be claimed again, which gives it the new catalogue.
    if (name.empty() || (files::exists(FolderNamed(name), problem) && !IsOwn(name))) return false;
    Claims claims = Claimed();
    claims[name] = catalogue;
    return KeyValueStore::Get().SetText(claimedFolders, WriteJson(claims));
}

bool InstalledTours::IsInstalled(std::string_view packageUrl) { return IsOwn(NameOf(packageUrl)); }

bool InstalledTours::AreAny() {
    return std::ranges::any_of(Claimed(), [](auto& claim) { return IsOwn(claim.first); });
}

bool InstalledTours::IsOnShow(std::string_view packageUrl) { return HoldsOpenTour(NameOf(packageUrl)); }

bool InstalledTours::Delete(std::string_view packageUrl) {
    bool deleted = DeleteNamed(NameOf(packageUrl));
    if (deleted) RemoveFiles();
    return deleted;
}

void InstalledTours::DeleteOthers(const std::string& catalogue, const std::vector<std::string>& packageUrls) {
    std::set<std::string> kept;
    for (auto& address : packageUrls) kept.insert(NameOf(address));
    bool deleted = false;
    // The conditions before DeleteNamed protect other catalogues and listed packages. "|=" still
    // evaluates its right side after a success, so the remaining folders are tried too.
    for (auto& [name, owner] : Claimed()) deleted |= owner == catalogue && !kept.contains(name) && DeleteNamed(name);
    if (deleted) RemoveFiles();
}

void InstalledTours::DeleteAll() {
    bool deleted = false;
    for (auto& [name, owner] : Claimed()) deleted |= DeleteNamed(name);
    if (deleted) RemoveFiles();
}

} // namespace lumora
