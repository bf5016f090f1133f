/*
 * Counts where visitors look while a place is really in view, and hands the counts to the disk in
 * portions. Update opens a place on its first counted frame, adds samples and writes at intervals;
 * a reset panorama or tour writes the rest and closes it. While a place is open, its visit is the
 * last of `visits`, on which Update relies. Disk tasks get copies of the data, so that recording
 * can go on meanwhile.
 */
#include "learning/heatmaps/HeatmapSessionManager.h"

#include "engine/base/Log.h"
#include "engine/graphics/Camera.h"
#include "engine/graphics/Display.h"
#include "engine/graphics/JpegWriter.h"
#include "engine/net/Http.h"
#include "engine/xr/Headset.h"
#include "foundation/language/LanguageTools.h"
#include "foundation/ports/AppInfo.h"
#include "foundation/ports/Dialogs.h"
#include "foundation/ports/EventManager.h"
#include "foundation/ports/GuidedSession.h"
#include "foundation/ports/StateManager.h"
#include "foundation/preferences/Consent.h"
#include "foundation/storage/Addresses.h"
#include "foundation/values/TimeTexts.h"
#include "foundation/values/ViewAngles.h"
#include "learning/heatmaps/HeatmapExport.h"
#include "learning/heatmaps/PlaceBackdrop.h"
#include "learning/reports/ReportColumns.h"
#include "state/skin/SkinPlaceholders.h"
#include "state/tour/NodeState.h"
#include "state/tour/TourState.h"
#include "xr/devices/XRManager.h"

#include <nlohmann/json.hpp>

namespace lumora {

/// Outside the folders for tours, a path often has its user's name in it.
static std::string WithoutNames(const std::string& tour) {
    if (IsWebAddress(tour) || tour.starts_with("storage")) return WithoutSecrets(tour);
    Path file = GetLocalUrl(tour);
    // Keeps the last folder and the file: /home/user/city/tour.xml becomes city/tour.xml.
    return (file.parent_path().filename() / file.filename()).string();
}

void HeatmapSessionManager::Build() {
    if (preferences.allowHeatmaps.Get()) Object::Create("HeatmapSessionManager").Add<HeatmapSessionManager>();
}

void HeatmapSessionManager::Awake() {
    if (!Claim(*this)) return;
    disk.Do([storage = HeatmapDataStorage()] { storage.RemoveOldSessions(); });
    // The default argument lets one lambda serve as listener and be called directly below for the
    // first state.
    auto follow = [this](Scope = Scope::Global) {
        SetEnabled(preferences.allowHeatmaps.Get() && preferences.useHeatmaps.Get() && Consent::ToData());
        if (!Enabled()) LeavePlace();
    };
    for (auto* each : {&preferences.allowHeatmaps, &preferences.useHeatmaps, &preferences.consentDataStorage})
        each->onChange.Add(*this, follow);
    follow();
    EventManager::onResetPanorama.Add(*this, [this] { LeavePlace(); });
    EventManager::onMenuShown.Add(*this, [this] { Write(); });
    // Without visits, BeginPlace starts a new run; a reset panorama alone goes on with the same
    // one.
    auto endWay = [this] {
        LeavePlace();
        visits.clear();
    };
    EventManager::onResetTour.Add(*this, endWay);
    EventManager::onNextVisitor.Add(*this, [endWay](bool) { endWay(); });
}

/// Whether a visitor is looking at the place itself now.
bool HeatmapSessionManager::Counts() const {
    bool shown = StateManager::IsTour() && NodeState::extrasLoaded && !StateManager::IsFaded();
    // In a headset, the window's focus does not matter.
    bool watched = XRManager::VrInitialized() ? Headset::Get().State().worn : focused;
    const Camera* camera = Camera::Main();
    return shown && watched && !NodeState::mediaPlayingIsolated && !GuidedSession::Get().Status().viewing &&
           !(camera && camera->covered);
}

void HeatmapSessionManager::Update() {
    // The most seconds that a crash can cost, and the most samples for a frame that hung.
    constexpr double longestUnwritten = 30, mostSamples = 5;
    // While something covers the view, the place stays open and its clocks stand still.
    if (!Counts()) return;
    if (!place) BeginPlace();
    // A frame of 3 seconds counts as 0.5, thus 5 samples, since the view is known just at one
    // moment of it.
    double step = std::min(Time::UnscaledDelta(), mostSamples * HeatmapData::interval);
    visits.back().seconds += step;
    sinceSample += step;
    // Without this, sixty frames of a sixtieth of a second would not make a whole second.
    if (int samples = int(sinceSample / HeatmapData::interval + 1e-6); samples > 0) {
        // The rest is kept for the next frame: 0.25 seconds give 2 samples and leave 0.05.
        sinceSample -= samples * HeatmapData::interval;
        place->cells[HeatmapData::CellAt(GetCameraPan(), GetCameraTilt())] += samples;
    }
    if ((sinceWritten += step) >= longestUnwritten) Write();
}

void HeatmapSessionManager::BeginPlace() {
    if (session.empty()) {
        // RemoveOldSessions compares ids in this same format, and Load splits file names at
        // underscores, so the id must not contain one.
        session = FormatTime("%Y%m%d-%H%M%S");
        Json about{{"session", session},
                   {"started", GetDateTime()},
                   {"device", AppInfo::userDeviceModel},
                   {"appVersion", AppInfo::appVersion}};
        disk.Do([storage = HeatmapDataStorage(), id = session, about] { storage.BeginSession(id, about); });
    }
    if (visits.empty()) {
        runNumber++;
        runStarted = GetDateTime();
        runBegan = Time::UnscaledNow();
    }
    // The key is made from this longer address, so two tours that WithoutNames shortens to the
    // same text still get files of their own.
    std::string tour = WithoutCredentials(GetUniversalUrl(TourState::currentTourXml));
    const std::string& node = NodeState::currentNodeId;
    place = {.session = session,
             .tourKey = HeatmapData::KeyOf(tour),
             .tour = WithoutNames(tour),
             .tourTitle = FormatForReport("$(upt)", ReportReader::Other),
             .node = node,
             .nodeTitle = SkinPlaceholders::TitleForReaders(TourState::NodeValues(node)["userdata_title"])};
    // The third value is the time since the run began. Coming back to a node adds another visit.
    visits.push_back({node, place->nodeTitle, Time::UnscaledNow() - runBegan});
    sinceSample = 0;
    if (Display::IsOpen()) backdrop = StartRoutine(KeepBackdrop(place->PlaceKey()));
}

void HeatmapSessionManager::LeavePlace() {
    Write();
    place.reset();
    // A routine still waiting would otherwise store the next place's view under this place's key.
    backdrop.Stop();
}

void HeatmapSessionManager::Write() {
    sinceWritten = 0;
    // A visit too short for a sample stays in `visits` and can go out with a later write of the
    // same run.
    if (!place || place->cells.empty()) return;
    auto write = [storage = HeatmapDataStorage(), data = *place, visits = visits, started = runStarted,
                  number = runNumber] {
        storage.Save(data);
        auto tenths = [](double seconds) { return std::round(seconds * 10) / 10; };
        Json run{{"tour", data.tour}, {"started", started}};
        for (auto& [node, title, entered, seconds] : visits)
            run["visits"].push_back(
                {{"node", node}, {"title", title}, {"entered", tenths(entered)}, {"seconds", tenths(seconds)}});
        storage.SaveRun(data.session, number, run);
    };
    disk.Do(std::move(write));
    // Save adds to its file, so samples left here would be counted twice. The visits stay, because
    // SaveRun replaces its file with the whole list.
    place->cells.clear();
}

Routine HeatmapSessionManager::KeepBackdrop(std::string placeKey) {
    Path file = HeatmapDataStorage().BackdropFile(placeKey);
    auto known = co_await Workers::Run([file](std::stop_token) { return std::filesystem::exists(file); });
    if (!known || *known) co_return;
    // The wait keeps menus and fades out of the picture.
    co_await Until([this] { return Counts() && NodeState::panoramaVideo == NodeState::filmCoversCube; });
    auto views = std::make_shared<PlaceBackdrop>();
    co_await views->Take();
    // With tiles missing nothing is stored, so a later visit tries again. The shared pointer keeps
    // the views alive for the task after this routine has ended.
    if (!NodeState::TilesMissing()) disk.Do([views, file] { WriteFileOrThrow(file, EncodeJpeg(views->Unrolled())); });
}

void HeatmapSessionManager::SaveAsPictures() {
    // A second call while pictures are being made does nothing; `tell` clears the flag after
    // success and failure alike.
    if (std::exchange(exporting, true)) return;
    // Hands over the newest samples before the export is queued, so that the pictures can include
    // them.
    Write();
    HeatmapDataStorage storage;
    // The task fills this and `tell` reads it; 0 without an error means that nothing was recorded.
    auto count = std::make_shared<int>();
    auto tell = [this, storage, count](const Failure& error) {
        exporting = false;
        auto say = [](const char* term, const std::string& detail = {}) {
            return LanguageTools::GetTranslation(term, {}, {detail});
        };
        if (error) Log::Error("[HeatmapSessionManager] The pictures are not saved: {}", error);
        if (error)
            Dialogs::Get().ShowError(say("Reason/NotSaved"), say("Dialog/Failed"), 0, {}, {}, "red");
        else if (*count == 0)
            Dialogs::Get().ShowError(say("Heatmaps/NoneText"), say("Heatmaps/NoneTitle"), 0, {}, {}, "#B9CCCF");
        else
            Dialogs::Get().ShowError(
                say("Heatmaps/SavedText", GetUserPath(HeatmapExport::ViewerFile(storage).string())),
                say("Heatmaps/SavedTitle"), 0, {}, {}, "#79D9A6");
    };
    // The words are fetched here, on the calling thread, and the task gets them as a copy.
    auto save = [storage, count, words = HeatmapExport::PageWords()] {
        *count = HeatmapExport::SaveAsPictures(storage, words);
    };
    disk.Do(std::move(save), tell);
}

} // namespace lumora
