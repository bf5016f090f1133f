#include "tour/FirstTour.h"

#include "engine/base/Log.h"
#include "engine/base/Texts.h"
#include "foundation/edition/Customization.h"
#include "foundation/language/LanguageTools.h"
#include "foundation/language/ProjectTranslation.h"
#include "foundation/ports/AppInfo.h"
#include "foundation/ports/Dialogs.h"
#include "foundation/ports/EventManager.h"
#include "foundation/ports/GuidedSession.h"
#include "foundation/ports/Quiz.h"
#include "foundation/ports/StartupFlags.h"
#include "foundation/ports/StateManager.h"
#include "foundation/preferences/Consent.h"
#include "foundation/preferences/Preferences.h"
#include "foundation/storage/Addresses.h"
#include "foundation/storage/StorageManager.h"
#include "state/tour/ComingTours.h"
#include "state/tour/NodeState.h"
#include "tour/TourManager.h"
#include "tour/WayOut.h"
#include "ui/dialogs/DialogManager.h"
#include "ui/dialogs/ErrorManager.h"
#include "xr/devices/XRManager.h"

namespace lumora {

namespace {

/// How many seconds the first tour waits for a headset.
constexpr double headsetTimeout = 30;

/// The places below the folder for tours in which a tour may lie that is stored under this path. One that came as a
/// package lies in "Tours", and with earlier players one folder deeper.
std::vector<std::string> PlacesOfStored(const std::string& path) {
    const std::string packaged(ComingTours::packaged);
    std::vector<std::string> places{path, packaged + path};
    size_t deeper = path.find('/', packaged.size());
    if (path.starts_with(packaged) && deeper != path.npos) places.push_back(packaged + path.substr(deeper + 1));
    return places;
}

/// The edition's own first tour, on the memory card or else on the device; empty when it is on neither. It may be given
/// by its folder.
std::string FindStoredTour(const std::string& path) {
    if (path.empty()) return {};
    for (const std::string& place : PlacesOfStored(path))
        for (auto* scheme : {"storageext://", "storage://"}) {
            std::string address = ComingTours::LatestPlace(FullUrl(scheme + place, {}));
            if (!address.starts_with(AppInfo::filePrefix) || LocalFileMissing(address)) continue;
            std::error_code problem;
            bool isFolder = !address.ends_with('/') && std::filesystem::is_directory(GetLocalUrl(address), problem);
            return isFolder ? address + "/" : address;
        }
    return {};
}

std::vector<std::string> VisitedTours() {
    std::vector<std::string> visited;
    for (auto& [tour, places] : TourState::visitedDict) visited.push_back(tour);
    return visited;
}

} // namespace

void FirstTour::Awake() {
    next = GetObject().Get<NextTour>();
    EventManager::onTourFailed.Add(*this, [this](auto&) {
        if (!TourState::MenuAllowed() && !NodeState::tourLoaded) TryUntilOpen();
    });
}

bool FirstTour::IsNamed() { return preferences.autoStartTour.Get() && !preferences.autoStartAddress.Get().empty(); }

void FirstTour::Begin() {
    const AppSettings& settings = Customization::Get().appSettings;
    // The sample tour would have been given as the first one: without it there is only a tour that was named.
    bool hasOwnTour = !settings.startWithSampleTour || !preferences.autoStartAddress.Get().empty();
    if (!given.empty() || (preferences.autoStartTour.Get() && hasOwnTour))
        StartRoutine(AutoStartRoutine());
    else
        TourManager::The().ShowMenu(true);
}

Routine FirstTour::AutoStartRoutine() {
    co_await Until([] { return !Consent::IsMissing() && StartupSequence::firstPhaseDone; });
    co_await XRManager::WaitForXRStartup(headsetTimeout);
    // Whom a guide leads by now begins after him, unless he has led elsewhere.
    co_await Until(
        [] { return !GuidedSession::Get().Status().following || StateManager::IsMenu() || TourState::tour; });

    std::string wanted = Replace(preferences.autoStartAddress.Get(), "storage://", "");
    if (given.empty() && !IsWebAddress(wanted))
        for (const std::string& tour : PlacesOfStored(wanted))
            co_await ComingTours::Await(StorageManager::internalStoragePath + tour);
    if (Address tour = Choose()) {
        TourManager::The().StartTour(tour, TourType::Storage, true);
        co_return;
    }
    std::string place = StorageManager::internalStoragePath + wanted;
    Log::Info("[TourManager AutoStartRoutine] Autostart tour on storage doesn't exist: {}", place);
    if (Customization::Get().appSettings.menuEnabled)
        TourManager::The().ShowMenu(true);
    else
        Dialogs::Get().ShowDialog("TourNotFound", {},
                                  LanguageTools::GetTranslation("TourNotFound/AddOne", {}, {place}));
    EventManager::onTourFailed("There is no tour at " + place);
}

Address FirstTour::Choose() const {
    if (chosen && !IsNamed()) return chosen;
    std::string wanted = Replace(preferences.autoStartAddress.Get(), "storage://", "");
    std::string address = !given.empty() ? given : IsWebAddress(wanted) ? wanted : FindStoredTour(wanted);
    if (!address.empty()) return Address::OfTour(address);
    return chosen ? chosen : TourState::tour;
}

/// Called when no tour is open and there is no menu either. On a public screen nobody asks for another try.
void FirstTour::TryUntilOpen() {
    auto open = [](const Address& first, const TourFiles* files) {
        DialogManager::CloseDialogs();
        TourManager::The().Open(first, TourType::Storage, true, {}, files);
    };
    next->Want({.by = NextTour::AskedBy::Nobody,
                .tour = [this] { return Choose(); },
                .open = [=](auto& first, auto& files) { open(first, &files); },
                .fails =
                    [=, this](auto&...) {
                        // A message that was closed comes again with the next failure.
                        Address first = Choose();
                        if (first && !ErrorManager::The().IsShowing()) open(first, nullptr);
                        return true;
                    }});
}

void FirstTour::TakeNewVersion(std::string_view address) {
    if (chosen && chosen.Text() == TourState::currentTourXmlOrig) chosen = Address::OfTour(address);
}

void FirstTour::BeginAnew(std::function<bool()> asksForVisitors) {
    // What is still being tried from the time before goes on for the present one.
    nobodyCame = std::move(asksForVisitors);
    auto open = [this](const Address& first, const TourFiles& files) {
        if (!nobodyCame()) return;
        DialogManager::CloseDialogs();
        ErrorManager::The().CloseAll();
        Quiz::Get().GiveUp([&] { TourManager::The().Open(first, TourType::Storage, true, {}, &files); },
                           VisitedTours());
        EventManager::onNextVisitor(false);
    };
    auto fails = [this](const Failure& reason, auto&) {
        if (!nobodyCame()) return false;
        Log::Info("[TourManager BeginAnew] {} can't be read now: {}", Choose().ForLog(), reason);
        bool isInMenu = StateManager::IsMenu(); // the place behind it may be any, or none
        isInMenu ? EndVisit() : ReturnToStart();
        return isInMenu;
    };
    next->Want({.by = NextTour::AskedBy::Nobody, .tour = [this] { return Choose(); }, .open = open, .fails = fails});
}

void FirstTour::EndVisit() {
    Quiz::Get().BeginAnew(VisitedTours());
    ProjectTranslation::ReturnToFirstLanguage();
    EventManager::onNextVisitor(false);
}

void FirstTour::ReturnToStart() {
    DialogManager::CloseDialogs();
    ErrorManager::The().CloseAll();
    WayOut::CloseAllOpened();
    EndVisit();
    TourManager::The().LoadFirstPano();
}

} // namespace lumora
