#include "library/TourPackageManager.h"

#include "content/DownloadManager.h"
#include "engine/base/Clock.h"
#include "engine/base/DiscardedFolders.h"
#include "engine/base/KeyValueStore.h"
#include "engine/base/Log.h"
#include "engine/base/System.h"
#include "engine/base/Texts.h"
#include "engine/base/Workers.h"
#include "foundation/edition/Customization.h"
#include "foundation/language/LanguageParameters.h"
#include "foundation/language/LanguageTools.h"
#include "foundation/language/Reasons.h"
#include "foundation/ports/AppInfo.h"
#include "foundation/ports/EventManager.h"
#include "foundation/ports/StateManager.h"
#include "foundation/storage/Addresses.h"
#include "foundation/storage/StorageManager.h"
#include "learning/quiz/SavedQuizzes.h"
#include "library/StorageIndex.h"
#include "library/TourAddress.h"
#include "library/TourMemory.h"
#include "state/tour/ComingTours.h"
#include "state/tour/Navigator.h"
#include "ui/dialogs/DialogManager.h"
#include "xr/devices/PicoDeviceManager.h"

#include <algorithm>

namespace lumora {

namespace {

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

constexpr std::string_view brokenKey = "BrokenPackages";

/// The markers of packages that are broken, one for each name.
std::vector<std::string> BrokenPackages() {
    std::vector<std::string> markers = Split(KeyValueStore::Get().GetText(brokenKey).value_or(""), "\n");
    std::erase(markers, "");
    return markers;
}

void RememberBroken(const std::string& marker) {
    std::vector<std::string> broken = BrokenPackages();
    std::erase_if(broken, [&](auto& old) { return PackageNameIn(old) == PackageNameIn(marker); });
    broken.push_back(marker);
    KeyValueStore::Get().SetText(brokenKey, Join(broken, "\n"));
}

/// `tour` gets the tour's file, as soon as it is known.
ZipExtractOptions OptionsFor(const TourPackage& package, std::shared_ptr<Path> tour) {
    ZipExtractOptions options;
    options.ReplaceTarget = true;
    options.OnlyFolder = package.topFolder;
    options.BeforeMovingIn = [package, tour](const Path& unpacked) {
        Path found = TourFileBelow(unpacked);
        if (found.empty()) throw ZipException(ZipErrorKind::EntryNotFound, Failure{Failure::Kind::NoTour});
        if (package.HasChanged()) throw ZipException(ZipErrorKind::Corrupt, Failure{Failure::Kind::StillBeingCopied});
        if (Failure error; !WriteFile(unpacked / DownloadManager::packageMarker, package.marker, &error))
            throw ZipException(ZipErrorKind::Io, error);
        *tour = package.target / found.lexically_relative(unpacked);
    };
    return options;
}

bool InstallsPackages() {
    return Customization::Get().appSettings.allowZip && !StorageManager::preferredStoragePath.empty();
}

Path RealPath(const Path& path) {
    std::error_code ignored;
    return std::filesystem::weakly_canonical(path, ignored);
}

void EndWaitFor(const TourPackage& package) {
    for (const Path& folder : {package.target, package.earlierFolder})
        std::erase(ComingTours::folders, RealPath(folder));
}

/// Whether the open tour lies in the folder that this package replaces.
bool ReplacesOpenTour(const TourPackage& package) {
    return !package.earlierFolder.empty() && TourState::currentTourXml.starts_with(AppInfo::filePrefix) &&
           IsPathAllowed(GetLocalUrl(TourState::currentTourXml), package.earlierFolder.string());
}

/// The lists, the saved answers and the way back lead into the new version, also where it lies in another place.
void LeadToNewVersion(const TourPackage& package, const Path& tour) {
    if (package.earlierTour.empty()) return;
    std::string before = AppInfo::filePrefix + package.earlierTour.string(), now = AppInfo::filePrefix + tour.string();
    TourMemory::Follow(before, now);
    SavedQuizzes::FollowTour(before, now);
    // A package may hold several tours.
    SavedQuizzes::FollowTour(AppInfo::filePrefix + package.earlierFolder.string() + "/",
                             AppInfo::filePrefix + package.target.string() + "/");
    if (!ReplacesOpenTour(package)) return;
    Path open = RealPath(GetLocalUrl(TourState::currentTourXml)).lexically_relative(RealPath(package.earlierFolder));
    std::error_code ignored;
    bool stays = std::filesystem::exists(package.target / open, ignored);
    Navigator::Get().OpenNewVersion(AppInfo::filePrefix + (stays ? package.target / open : tour).string());
}

} // namespace

void TourPackageManager::Awake() {
    if (!Claim(*this)) return;
    packagePath = toursPath = {};
    LanguageParameters::Provide("PACKAGESFOLDER", [] { return packagePath; });
    LanguageParameters::Provide("USERPACKAGESFOLDER", [] { return GetUserPath(packagePath); });
    LanguageParameters::Provide("TOURSFOLDER", [] { return toursPath; });
    StorageManager::OnStorageChanged.Add(*this, [this] { LookForPackages(); });
    StateManager::appState.onChanged.Add(*this, [this](auto, AppState now) {
        if (now == AppState::Tour) return Dialogs::Get().CloseDialog(unpackingDialog);
        TellComplaints();
        if (awaitsMenu) Look();
    });
    EventManager::onTourStart.Add(*this, [this] {
        if (awaitsMenu) Look();
    });
    StorageIndex::The().onDeleted.Add(*this, [this] {
        if (!InstallsPackages()) return;
        // What is being installed meanwhile goes on without a new notice.
        if (!installing.Running() && !nextLook.Running()) notified.reset();
        Look();
    });
    if (DialogPanel* notice = DialogManager::GetDialog(unpackingDialog))
        notice->onClosed.Add(*this, [this] {
            ComingTours::awaited.clear();
            notified = Path();
        });
    // Nobody opens one of the tours before it is known which of them are about to be replaced.
    if (const std::string& content = StorageManager::preferredStoragePath; InstallsPackages())
        ComingTours::folders = {RealPath(content + StorageIndex::toursFolder)};
}

void TourPackageManager::Start() {
    if (!StorageManager::preferredStoragePath.empty())
        ZipManager::RemoveLeftovers(StorageManager::preferredStoragePath);
    LookForPackages();
}

void TourPackageManager::OnDestroy() {
    if (!Instance() || Instance() == this) ComingTours::folders.clear();
}

void TourPackageManager::LookForPackages(std::function<bool()> stillAlone) {
    if (const std::string& content = StorageManager::preferredStoragePath; !content.empty()) {
        packagePath = content + StorageIndex::packagesFolder + "/";
        toursPath = content + StorageIndex::toursFolder + "/";
    }
    unpackingFinished = !InstallsPackages();
    if (unpackingFinished) return;
    std::vector<std::string> broken = BrokenPackages();
    failed = {broken.begin(), broken.end()};
    notified.reset();
    isAlone = std::move(stillAlone);
    Look();
}

void TourPackageManager::Look() {
    lookAgain = true;
    unpackingFinished = false;
    nextLook.Stop();
    if (!installing.Running()) installing = StartRoutine(InstallAll());
}

Routine TourPackageManager::InstallAll() {
    bool someWait = false, someGrow = false;
    while (std::exchange(lookAgain, false)) {
        auto find = [content = StorageManager::preferredStoragePath](std::stop_token) {
            return TourPackage::FindNew(content);
        };
        auto found = co_await Workers::Run(std::move(find));
        if (!found) Log::Error("[TourPackageManager] The packages can't be listed: {}", found.error);
        std::vector<TourPackage> packages = found.value.value_or(std::vector<TourPackage>());
        std::erase_if(packages, [this](auto& package) { return failed.contains(package.marker); });
        // Others than tours are nobody's business here: those that can't be read are awaited without a word.
        auto others = std::ranges::partition(packages, [](auto& package) { return !package.mayBeOther; });
        someGrow = std::ranges::any_of(others, [](auto& package) { return package.IsBeingCopied(Time::Wall()); });
        packages.erase(others.begin(), others.end());
        ComingTours::folders.clear();
        for (const TourPackage& package : packages)
            for (const Path& folder : {package.target, package.earlierFolder})
                if (!folder.empty()) ComingTours::folders.push_back(RealPath(folder));
        someWait = awaitsMenu = false;
        co_await InstallEach(std::move(packages), someWait);
    }
    if (std::exchange(awaitsOtherPlayer, false)) StorageIndex::The().FoldersChanged();
    unpackingFinished = true;
    if (someWait || someGrow) nextLook = After(2, [this] { Look(); });
    if (!someWait) {
        ComingTours::folders.clear();
        Dialogs::Get().CloseDialog(unpackingDialog);
    }
}

/// First the one for which somebody waits.
Routine TourPackageManager::InstallEach(std::vector<TourPackage> packages, bool& someWait) {
    while (!packages.empty()) {
        auto next = std::ranges::find_if(packages, [](const TourPackage& package) {
            const std::string& awaited = ComingTours::awaited.string();
            return !awaited.empty() && (IsPathAllowed(awaited, package.target.string()) ||
                                        IsPathAllowed(awaited, package.earlierFolder.string()));
        });
        if (next == packages.end()) next = packages.begin();
        TourPackage package = std::move(*next);
        packages.erase(next);

        Outcome outcome = Outcome::Done;
        bool isSeen = StateManager::IsTour() && !(isAlone && isAlone());
        if (isSeen && ReplacesOpenTour(package) && TourState::MenuAllowed())
            awaitsMenu = true;
        else
            co_await Install(package, outcome);
        if (outcome == Outcome::OtherPlayer) {
            lookAgain = awaitsOtherPlayer = true;
            co_await RealSeconds(1);
            continue;
        }
        someWait |= outcome == Outcome::Waits;
        // Nobody has to wait for a copy as long as there is the earlier version.
        if (outcome == Outcome::Done || !package.earlierTour.empty()) EndWaitFor(package);
    }
}

Routine TourPackageManager::Install(const TourPackage& package, Outcome& outcome) {
    KeptAwake meanwhile;
    std::string name = package.file.stem().string();
    Notify(LanguageTools::GetTranslation("Unpacking/Verifying"));
    auto tell = [self = Ref<TourPackageManager>(*this),
                 words = LanguageTools::GetTranslation("Unpacking/Package", {}, {name})](float fraction) {
        if (self) self->Notify(fmt::format("{} {}%", words, int(fraction * 100)));
    };
    auto tour = std::make_shared<Path>();
    ZipJob job = ZipManager::DecompressZipFile(package.file.string(), package.target.string(), {}, {}, {}, tell,
                                               OptionsFor(package, tour));
    co_await Until([&job] { return job->State == ZipState::Finished || job->State == ZipState::Error; });
    if (job->State == ZipState::Error) {
        outcome = Judge(package, *job);
        co_return;
    }
    Log::Info("[TourPackageManager] Installed {} in {}", name, package.target.string());
    if (!package.earlierFolder.empty() && package.earlierFolder != package.target)
        DiscardedFolders::Discard(package.earlierFolder);
    ComingTours::NoteFolder(package.earlierFolder.filename(), package.target.filename());
    EndWaitFor(package); // it opens at once, before anybody begins anew
    LeadToNewVersion(package, *tour);
    StorageIndex::The().FoldersChanged();
    onInstalled();
}

TourPackageManager::Outcome TourPackageManager::Judge(const TourPackage& package, const ZipInfo& job) {
    using enum ZipErrorKind;
    ZipErrorKind kind = job.ErrorKind;
    std::string name = package.file.filename().string();
    if (kind == InUse) return Outcome::OtherPlayer;
    if (kind == NotFound) return Outcome::Done; // the user has taken it away again
    if ((kind == InvalidArchive || kind == Corrupt) && package.IsBeingCopied(Time::Wall())) {
        Notify(LanguageTools::GetTranslation("Unpacking/Copying", {}, {name}));
        return Outcome::Waits;
    }
    Log::Info("[TourPackageManager] {}: {}", package.file.string(), job.ErrorMessage);
    failed.insert(package.marker);
    if (kind == NoRoom) awaitingRoom = StartRoutine(AwaitRoom(package.megabytes));
    bool ofPackage = kind != Io && kind != NoRoom && kind != Cancelled && kind != Unexpected;
    if (told.insert(package.marker).second)
        complaints.push_back({package.marker, fmt::format("{}: {}", name, ReasonForUser(job.ErrorMessage)), ofPackage});
    if (!StateManager::IsTour()) TellComplaints();
    return Outcome::Done;
}

Routine TourPackageManager::AwaitRoom(int64_t megabytes) {
    constexpr int64_t reserve = 100; // as StorageManager::CheckSpace, which writes to the log at each call
    auto hasRoom = [&] { return System::FreeMegabytes(toursPath).value_or(0) >= megabytes + reserve; };
    do co_await Seconds(5);
    while (!hasRoom());
    LookForPackages();
}

void TourPackageManager::Notify(const std::string& words) {
    // While the program starts, there is nothing behind the notice.
    if (DialogPanel* notice = DialogManager::GetDialog(unpackingDialog))
        notice->dismissible = !StateManager::IsSplash();
    bool maySee = !StateManager::IsTour() || !ComingTours::awaited.empty();
    if (!maySee || notified == ComingTours::awaited) return DialogManager::UpdateDialog(unpackingDialog, {}, words);
    notified = ComingTours::awaited;
    Dialogs::Get().ShowDialog(unpackingDialog, "Unpacking/Title", words);
}

void TourPackageManager::TellComplaints() {
    for (const Complaint& complaint : std::exchange(complaints, {})) {
        if (complaint.ofPackage) RememberBroken(complaint.marker);
        Dialogs::Get().ShowError(complaint.text, LanguageTools::GetTranslation("Unpacking/Failed"), 0, {}, {}, "red");
    }
}

} // namespace lumora
