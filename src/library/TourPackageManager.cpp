#include "library/TourPackageManager.h"

#include "content/DownloadManager.h"
#include "engine/base/Json.h"
#include "engine/base/KeyValueStore.h"
#include "engine/base/Log.h"
#include "engine/base/Texts.h"
#include "engine/base/Workers.h"
#include "foundation/edition/Customization.h"
#include "foundation/language/LanguageParameters.h"
#include "foundation/language/LanguageTools.h"
#include "foundation/language/Reasons.h"
#include "foundation/storage/Addresses.h"
#include "foundation/storage/StorageManager.h"
#include "library/StorageIndex.h"
#include "library/TourAddress.h"
#include "ui/dialogs/DialogManager.h"
#include "xr/devices/PicoDeviceManager.h"

#include <nlohmann/json.hpp>

#include <algorithm>
#include <iterator>

namespace lumora {

namespace {

using TourPackage = TourPackageManager::Package;
constexpr std::string_view unpackingDialog = "Unpacking";

/// A headset that lies on a table would fall asleep during the work.
struct KeptAwake {
    KeptAwake() {
        if (held) PicoDeviceManager::GetWakeLock();
    }
    KeptAwake(const KeptAwake&) = delete;
    ~KeptAwake() {
        if (held) PicoDeviceManager::ReleaseWakeLock();
    }
    const bool held = PicoDeviceManager::bindSuccess;
};

std::vector<Path> ArchivesIn(const Path& folder) {
    std::vector<Path> archives;
    std::error_code ignored;
    std::filesystem::create_directory(folder, ignored);
    for (auto& entry : std::filesystem::directory_iterator(folder, ignored)) {
        std::string name = entry.path().filename().string(), ending = LowerAscii(entry.path().extension().string());
        bool named = ending == ".vpp" || ending == ".ggpkg" || ending == ".zip";
        if (named && !name.starts_with('.') && entry.is_regular_file(ignored)) archives.push_back(entry.path());
    }
    std::ranges::sort(archives);
    return archives;
}

std::string MarkerOf(const Path& archive) {
    std::error_code ignored;
    auto time = std::chrono::file_clock::to_sys(std::filesystem::last_write_time(archive, ignored));
    return WriteJson({{"name", archive.filename().string()},
                      {"size", std::filesystem::file_size(archive, ignored)},
                      {"time", std::chrono::floor<std::chrono::seconds>(time).time_since_epoch().count()}});
}

constexpr std::string_view brokenKey = "BrokenPackages";

/// The markers of packages that are broken, one for each name.
std::vector<std::string> BrokenPackages() {
    std::vector<std::string> markers = Split(KeyValueStore::Get().GetText(brokenKey).value_or(""), "\n");
    std::erase(markers, "");
    return markers;
}

std::string PackageNameIn(std::string_view marker) {
    std::string name;
    if (auto json = ParseJson(marker)) Fill(*json, "name", name);
    return name;
}

void RememberBroken(const std::string& marker) {
    std::vector<std::string> broken = BrokenPackages();
    std::erase_if(broken, [&](auto& old) { return PackageNameIn(old) == PackageNameIn(marker); });
    broken.push_back(marker);
    KeyValueStore::Get().SetText(brokenKey, Join(broken, "\n"));
}

/// The packages that are new or have changed. A package replaces only a folder that it has installed itself. Beside a
/// user's own folder or another package's, its folder gets a number.
std::vector<TourPackage> PackagesToInstall(const Path& packages, const Path& tours) {
    std::vector<TourPackage> waiting;
    for (const Path& archive : ArchivesIn(packages)) {
        std::string marker = MarkerOf(archive), name = Replace(archive.stem().string(), ".part", "-part");
        for (int number = 1;; number++) {
            Path target = tours / (number == 1 ? name : fmt::format("{} {}", name, number));
            std::string found = ReadFile(target / DownloadManager::packageMarker).value_or("");
            if (found == marker) break;
            std::error_code ignored;
            bool taken = std::filesystem::exists(std::filesystem::symlink_status(target, ignored)) &&
                         PackageNameIn(found) != PackageNameIn(marker);
            if (taken || std::ranges::count(waiting, target, &TourPackage::target)) continue;
            waiting.push_back({archive, target, marker});
            break;
        }
    }
    return waiting;
}

ZipExtractOptions OptionsFor(const TourPackage& package) {
    ZipExtractOptions options;
    options.ReplaceTarget = true;
    options.BeforeMovingIn = [marker = package.marker](const Path& unpacked) {
        if (TourFileBelow(unpacked).empty()) throw ZipException(ZipErrorKind::EntryNotFound, "There is no tour in it");
        if (std::string error; !WriteFile(unpacked / DownloadManager::packageMarker, marker, &error))
            throw ZipException(ZipErrorKind::Io, error);
    };
    return options;
}

} // namespace

void TourPackageManager::Awake() {
    if (!Claim(*this)) return;
    packagePath = toursPath = {};
    std::ranges::copy(BrokenPackages(), std::inserter(failed, failed.end()));
    LanguageParameters::Provide("PACKAGESFOLDER", [] { return packagePath; });
    LanguageParameters::Provide("USERPACKAGESFOLDER", [] { return GetUserPath(packagePath); });
    LanguageParameters::Provide("TOURSFOLDER", [] { return toursPath; });
    StorageManager::OnStorageChanged.Add(*this, [this] { LookForPackages(); });
}

void TourPackageManager::Start() {
    if (!StorageManager::preferredStoragePath.empty())
        ZipManager::RemoveLeftovers(StorageManager::preferredStoragePath);
    LookForPackages();
}

void TourPackageManager::LookForPackages() {
    const std::string& content = StorageManager::preferredStoragePath;
    if (!content.empty()) {
        packagePath = content + StorageIndex::packagesFolder + "/";
        toursPath = content + StorageIndex::toursFolder + "/";
    }
    unpackingFinished = content.empty() || !Customization::Get().appSettings.allowZip;
    if (unpackingFinished) return;
    lookAgain = true;
    if (!installing.Running()) installing = StartRoutine(InstallAll());
}

Routine TourPackageManager::InstallAll() {
    while (std::exchange(lookAgain, false)) {
        auto find = [packages = packagePath, tours = toursPath](std::stop_token) {
            return PackagesToInstall(packages, tours);
        };
        auto found = co_await Workers::Run(std::move(find));
        if (!found) Log::Error("[TourPackageManager] The packages can't be listed: {}", found.error);
        std::vector<TourPackage> packages = found.value.value_or(std::vector<TourPackage>());
        for (const TourPackage& package : packages)
            if (!failed.contains(package.marker)) co_await Install(package);
    }
    if (std::exchange(awaitsOtherPlayer, false)) StorageIndex::Instance()->FoldersChanged();
    Dialogs::Get().CloseDialog(unpackingDialog);
    unpackingFinished = true;
}

Routine TourPackageManager::Install(Package package) {
    KeptAwake meanwhile;
    std::string name = package.file.stem().string();
    Dialogs::Get().ShowDialog(unpackingDialog, "Unpacking/Title", LanguageTools::GetTranslation("Unpacking/Verifying"));
    auto tell = [words = LanguageTools::GetTranslation("Unpacking/Package", {}, {name})](float fraction) {
        DialogManager::UpdateDialog(unpackingDialog, {}, fmt::format("{} {}%", words, int(fraction * 100)));
    };
    ZipJob job = ZipManager::DecompressZipFile(package.file.string(), package.target.string(), {}, {}, {}, tell,
                                               OptionsFor(package));
    co_await Until([&job] { return job->State == ZipState::Finished || job->State == ZipState::Error; });
    if (job->State == ZipState::Finished) {
        Log::Info("[TourPackageManager] Installed {} in {}", name, package.target.string());
        StorageIndex::Instance()->FoldersChanged();
        co_return;
    }
    if (job->ErrorKind == ZipErrorKind::InUse) {
        lookAgain = awaitsOtherPlayer = true;
        co_await RealSeconds(1);
        co_return;
    }
    failed.insert(package.marker);
    using enum ZipErrorKind;
    if (job->ErrorKind != Io && job->ErrorKind != Cancelled && job->ErrorKind != Unexpected)
        RememberBroken(package.marker);
    Dialogs::Get().ShowError(fmt::format("{}: {}", package.file.filename().string(), ReasonForUser(job->ErrorMessage)),
                             LanguageTools::GetTranslation("Unpacking/Failed"), 0, {}, {}, "red");
}

} // namespace lumora
