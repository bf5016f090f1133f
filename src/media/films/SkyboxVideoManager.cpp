#include "media/films/SkyboxVideoManager.h"

#include "content/TellAuthor.h"
#include "engine/base/Clock.h"
#include "engine/base/Log.h"
#include "engine/net/Http.h"
#include "foundation/edition/Customization.h"
#include "foundation/edition/LumoraConfig.h"
#include "foundation/language/LanguageTools.h"
#include "foundation/language/ProjectTranslation.h"
#include "foundation/language/Reasons.h"
#include "foundation/ports/EventManager.h"
#include "foundation/ports/GuidedSession.h"
#include "foundation/ports/StateManager.h"
#include "foundation/preferences/Preferences.h"
#include "foundation/storage/Addresses.h"
#include "media/films/FilmFiles.h"
#include "media/films/MediaControlPanel.h"
#include "media/films/PanoramaScreen.h"
#include "media/films/WaitingRing.h"
#include "media/overlays/MediaOverlay.h"
#include "media/sound/DirectionalAudio.h"
#include "scripts/VRScript.h"
#include "state/skin/SkinLoadState.h"
#include "state/skin/SkinVariables.h"
#include "state/tour/Navigator.h"
#include "state/tour/NodeMedia.h"
#include "state/tour/NodeState.h"
#include "ui/canvases/PanelCanvas.h"
#include "ui/canvases/ScreenEdges.h"
#include "ui/dialogs/ViewMessage.h"
#include "ui/look/Look.h"
#include "ui/web/WebViewHolder.h"
#include "xr/devices/ControllerButtons.h"
#include "xr/devices/InputHelper.h"
#include "xr/devices/XRManager.h"
#include "xr/pointing/GazeControl.h"

namespace lumora {

namespace {

constexpr size_t maxVideoAttempts = 3;

Address ResolvePanoUrl(const std::string& address) {
    return TourState::Named(ProjectTranslation::GetTranslation(address));
}

/// The layout for the sound of panorama films: of AmbiX sound, only the first order is used.
SoundFeed::Layout PanoSoundLayout() {
    std::string mode = LowerAscii(preferences.audioMode.Get());
    if (mode.starts_with("ambix_")) return SoundFeed::Layout::AmbiX;
    if (mode != "stereo" && mode != "mono") Log::Info("[SkyboxVideoManager] Audio mode '{}' is played as stereo", mode);
    return SoundFeed::Layout::Stereo;
}

bool PanoControlsAllowed() { return preferences.panoVideoControl.Get(); }

} // namespace

SkyboxVideoManager& SkyboxVideoManager::Build() {
    Object& object = Object::Create("PanoramaVideo");
    object.SetPosition(ViewDistances::tourPosition);
    return object.Add<SkyboxVideoManager>();
}

void SkyboxVideoManager::Awake() {
    if (!Claim(*this)) return;
    panoMediaPlayer = GetObject().Add<VideoPlayer>();
    screen = GetObject().Add<PanoramaScreen>();
    NodeMedia::showPanoramaVideo = [self = Ref<SkyboxVideoManager>(*this)](auto& address, auto& node) {
        if (self) self->Init(address, node);
    };
    Listen();
}

void SkyboxVideoManager::Listen() {
    panoMediaPlayer->onFirstFrame.Add(*this, [this] { OnFirstFrame(); });
    panoMediaPlayer->onReady.Add(*this, [this] { OnReady(); });
    panoMediaPlayer->onFinished.Add(*this, [this] { OnEnd(); });
    panoMediaPlayer->onError.Add(*this, [this](const Failure& reason) { OnError(reason); });
    EventManager::onResetPanorama.Add(*this, [this] { ResetManager(); });
    EventManager::onResetTour.Add(*this, [this] { ResetTour(); });
    EventManager::onGrayscaleChanged.Add(*this, [this](bool on) { screen->SetGrayscale(on); });
    ProjectTranslation::onLanguageChanged.Add(*this, [this] { OnLanguageChanged(); });
    ControllerButtons::emptyButtonPress.Add(*this, [this] { ToggleVideoControl(); });
}

// Opening a film.

void SkyboxVideoManager::Init(std::string address, Record node) {
    ResetManager();
    currentDict = std::move(node);
    bool sharesTime = preferences.panoVideoSync.Get();
    if (!sharesTime) lastVideoTime = 0;
    shouldRecordTime = sharesTime;
    resumeTime = lastVideoTime;

    endAction = Replace(Replace(currentDict["input_video_endaction"], "{", ""), "}", "");
    VideoPlayer& player = *panoMediaPlayer;
    player.SetLoop(endAction == "loop");
    player.SetRate(1);
    player.soundLayout = PanoSoundLayout();
    // A mute by the user is kept, but one by a node ends with that node.
    bool muted = currentDict["input_video_startmutedmobile"] == "1";
    if (std::exchange(mutedByNode, muted) || muted) player.Sound().SetMuted(MuteReason::User, muted);
    VRScript::SetElementId(GetObject(), "_videopanorama", "Video");
    BuildCandidates(address);
    OpenCandidate();
}

void SkyboxVideoManager::BuildCandidates(const std::string& address) {
    std::vector<std::string> all{address}, alternates{currentDict["input_video_url"]};
    constexpr int mostSources = 100;
    for (int i = 1; i < std::min<int>(ReadInteger(currentDict["input_video_url_count"]).value_or(0), mostSources); i++)
        alternates.push_back(currentDict[fmt::format("input_video_url_{}", i)]);
    if (std::ranges::count(alternates, address))
        for (const std::string& other : alternates)
            if (!other.empty() && !std::ranges::count(all, other)) all.push_back(other);
    std::erase_if(all, [](const std::string& source) {
        Address whole = ResolvePanoUrl(source);
        return whole.Empty() || LocalFileMissing(whole.Text());
    });
    if (all.empty()) all = {address};
    all.resize(std::min(all.size(), maxVideoAttempts));
    candidateUrls = std::move(all);
    candidateIndex = 0;
}

void SkyboxVideoManager::OpenCandidate() {
    ShowFilm(false);
    firstFrameReady = false;
    rawFileUrl = candidateUrls[candidateIndex];
    Address whole = ResolvePanoUrl(rawFileUrl);
    baseFileName = WithoutCredentials(whole.Text());
    OpenFilm(*panoMediaPlayer, whole, false);
}

void SkyboxVideoManager::OnReady() {
    double time = std::exchange(resumeTime, 0);
    if (time > 0 && time < panoMediaPlayer->Duration()) panoMediaPlayer->Seek(time);
}

void SkyboxVideoManager::OnFirstFrame() {
    firstFrameReady = true;
    // A broadcast that begins anew has another picture.
    if (screen->IsShown()) {
        screen->Hide();
        return ShowFilm(true);
    }
    // Without a skin nothing else would start the film.
    bool skinStarts = Customization::Get().appSettings.allowSkin && !SkinLoadState::skinLoadingError &&
                      currentDict["input_video_startonload"] == "0";
    if (!skinStarts || playAsked) PlayNow();
}

void SkyboxVideoManager::PlayNow() {
    if (!panoMediaPlayer->IsOpen()) return Log::Warning("[SkyboxVideoManager PlayNow] No film is open");
    playAsked = true;
    if (!firstFrameReady) return;
    ShowFilm(true);
    // A user who clicks by looking can't open the controls with a click next to all objects, so they open here.
    if (GazeControl::timerActive && PanoControlsAllowed()) Controls().EnableCanvas();
    if (panoMediaPlayer->IsPlaying()) return;
    panoMediaPlayer->Play();
    onPlay();
}

void SkyboxVideoManager::ShowFilm(bool on) {
    NodeState::CoverCube(on);
    if (!on) return screen->Hide();
    if (screen->IsShown()) return;
    screen->SetGrayscale(SkinVariables::GetBool("lumo_pano_grayscale"));
    screen->Show(*panoMediaPlayer, FilmLayout::OfName(baseFileName), ViewDistances::panoImageDistance);
    if (!waitingRing) AddWaitingRing();
    // The controls must exist here too: another device of the session may press them first.
    if (PanoControlsAllowed()) Controls();
}

void SkyboxVideoManager::AddWaitingRing() {
    Rectangle& canvas = PanelCanvas::Create("PanoramaVideoWaits", Look::ScreenOrder::Tour + 1);
    waitingRing = WaitingRing::AddTo(canvas, *panoMediaPlayer);
    waitingRing->onShowing.Add(*this, [&panel = *canvas.Get<PanelCanvas>()] { panel.Recentre(); });
}

// Ending a film.

void SkyboxVideoManager::ResetManager() {
    panoMediaPlayer->Close();
    ShowFilm(false);
    if (mediaControl) mediaControl->DisableCanvas();
    currentDict = {};
    rawFileUrl.clear();
    inNextLanguage = nullptr;
    resumeTime = 0;
    firstFrameReady = pausedForOthers = playAsked = barMadeWay = false;
}

void SkyboxVideoManager::ResetTour() {
    lastVideoTime = 0;
    // The next tour may have no button to turn the sound on again.
    Mute(false);
    SetVolume(1);
}

void SkyboxVideoManager::OnError(const Failure& reason) {
    if (++candidateIndex < candidateUrls.size()) {
        Log::Warning("[SkyboxVideoManager] {} can't be played, so the next source is tried: {}",
                     WithoutSecrets(baseFileName), reason);
        return OpenCandidate();
    }
    Log::Error("[SkyboxVideoManager OnError] Error for {}: {}", WithoutSecrets(baseFileName), reason);
    TellAuthor("panorama film", {}, baseFileName, reason);
    std::string name = FileNameForUser(baseFileName.empty() ? rawFileUrl : baseFileName);
    auto again = [this, address = candidateUrls.front(), node = currentDict, asked = playAsked] {
        Init(address, node);
        playAsked = asked;
    };
    ResetManager();
    inNextLanguage = again;
    ViewMessage::ShowMessageAfterLoad(
        LanguageTools::GetTranslation("Film/PanoramaFailed", {}, {name, ReasonForUser(reason)}), 5);
}

bool SkyboxVideoManager::LeadsOn() const {
    static constexpr std::string_view otherEnds[] = {"", "stop", "loop", "exit"};
    return !std::ranges::count(otherEnds, endAction);
}

void SkyboxVideoManager::OnEnd() {
    // The next film begins at its start, even when the nodes share their time.
    lastVideoTime = 0;
    if (LeadsOn()) {
        GuidedSession::Unsent byTour(GuidedSession::Reach::ByTour);
        return Navigator::Get().OpenPanorama(std::string(endAction));
    }
    if (endAction != "exit") return;
    if (!Customization::Get().appSettings.videoExitToGallery) return ShowFilm(false);
    ResetManager();
    if (!StateManager::IsMenu()) Navigator::Get().ShowMenu(true);
}

void SkyboxVideoManager::OnLanguageChanged() {
    if (auto again = std::exchange(inNextLanguage, nullptr)) return again();
    if (rawFileUrl.empty()) return;
    Address whole = ResolvePanoUrl(rawFileUrl);
    if (whole.Empty() || WithoutCredentials(whole.Text()) == baseFileName) return;
    double time = panoMediaPlayer->CurrentTime();
    bool asked = playAsked;
    Init(rawFileUrl, currentDict);
    resumeTime = time;
    playAsked = asked;
}

// During a film.

void SkyboxVideoManager::Update() {
    if (!panoMediaPlayer->IsOpen()) return;
    panoMediaPlayer->Sound().SetMuted(MuteReason::Overlay, bool(DirectionalAudio::soloist));
    GiveWay();
    bool answers = screen->IsShown() && !StateManager::IsMenu() && PanoControlsAllowed() && !XRManager::vrActive;
    if (answers && !NodeState::mediaPlayingIsolated && InputHelper::KeyDownFor(Key::Space, GetObject()))
        Controls().PlayOrPause();
    if (shouldRecordTime && panoMediaPlayer->IsPlaying()) lastVideoTime = panoMediaPlayer->CurrentTime();
    SendSyncData();
}

void SkyboxVideoManager::GiveWay() {
    // The end of the film may lead to another place, away from what the viewer reads.
    auto* browser = WebViewHolder::Instance();
    bool isBehind = StateManager::IsMenu() || MediaOverlay::Foremost() || (browser && browser->ShowsPage());
    if (isBehind && panoMediaPlayer->IsPlaying()) {
        pausedForOthers = true;
        panoMediaPlayer->Pause();
    } else if (!isBehind && std::exchange(pausedForOthers, false)) {
        PlayNow();
    }
    if (isBehind && mediaControl && mediaControl->IsEnabled()) {
        barMadeWay = !pausedForOthers;
        mediaControl->DisableCanvas();
    } else if (!isBehind && std::exchange(barMadeWay, false)) {
        mediaControl->EnableCanvas();
    }
}

void SkyboxVideoManager::SendSyncData() {
    constexpr double syncInterval = 0.5;
    if (LumoraConfig::Get().viewerMode != ViewerMode::Player || lumora::Time::Now() - syncLast <= syncInterval) return;
    syncLast = lumora::Time::Now();
    // Also told while it stands: whoever watches from now on opens the film anew, where it would play.
    if (GuidedSession::Get().Status().available)
        GuidedSession::Get().SendVideoSync(GetObject(), GetUniversalUrl(baseFileName), panoMediaPlayer->IsPlaying(),
                                           panoMediaPlayer->CurrentTime());
}

void SkyboxVideoManager::ToggleVideoControl() {
    if (!screen->IsShown() || StateManager::IsMenu() || !PanoControlsAllowed()) return;
    Controls().ToggleControl();
    GuidedSession::Get().SendClick("EventSystem", mediaControl->GetObject(), "MediaControlPanel", "ToggleControl");
}

MediaControlPanel& SkyboxVideoManager::Controls() {
    if (mediaControl) return *mediaControl;
    // Above the first view's hint, which stands in the same place.
    Rectangle& canvas = PanelCanvas::Create("PanoramaVideoControls", Look::ScreenOrder::Tour + 1);
    mediaControl = MediaControlPanel::Build(canvas, *panoMediaPlayer, false);
    mediaControl->onOpening.Add(*this, [this] { PlaceControls(); });
    ScreenEdges::onChanged.Add(*mediaControl, [this] { PlaceOnScreen(); });
    return *mediaControl;
}

void SkyboxVideoManager::PlaceControls() {
    auto& canvas = *mediaControl->GetObject().GetAbove<PanelCanvas>();
    canvas.Recentre();
    if (canvas.InWorld())
        mediaControl->Get<Rectangle>()->Pin({0.5f, 0.5f}, {0, canvas.HeightAt(-ViewDistances::panoControlAngle)},
                                            MediaControlPanel::usualSize);
    PlaceOnScreen();
    mediaControl->leavesAfter = GazeControl::timerActive ? 0 : MediaControlPanel::usualStay;
}

/// Beside a session's tools.
void SkyboxVideoManager::PlaceOnScreen() {
    constexpr float aboveEdge = 24;
    auto& canvas = *mediaControl->GetObject().GetAbove<PanelCanvas>();
    if (canvas.InWorld()) return;
    glm::vec2 screen = canvas.Get<Rectangle>()->Size(), taken = ScreenEdges::taken * screen;
    glm::vec2 size = glm::min(MediaControlPanel::usualSize, glm::max(screen - taken - 2 * aboveEdge, 100.0f));
    mediaControl->Get<Rectangle>()->Pin({0.5f, 0}, {-taken.x / 2, taken.y + aboveEdge}, size);
}

// For scripts and the skin.

bool SkyboxVideoManager::Play(const PlayRequest& request) {
    double start = request.keepTime ? panoMediaPlayer->CurrentTime() : request.start;
    if (!request.address.empty() && request.address != rawFileUrl) {
        Init(request.address, currentDict);
        resumeTime = std::max(start, 0.0);
    } else if (start >= 0 && !request.keepTime) {
        panoMediaPlayer->Seek(start);
    }
    PlayNow();
    return true;
}

bool SkyboxVideoManager::Pause() {
    playAsked = pausedForOthers = false;
    panoMediaPlayer->Pause();
    return true;
}

bool SkyboxVideoManager::Stop() {
    Pause();
    panoMediaPlayer->Stop();
    return true;
}

bool SkyboxVideoManager::Mute(bool on) {
    mutedByNode = false;
    panoMediaPlayer->Sound().SetMuted(MuteReason::User, on);
    return true;
}

bool SkyboxVideoManager::ToggleMute() { return Mute(!panoMediaPlayer->Sound().IsMuted(MuteReason::User)); }

bool SkyboxVideoManager::SetVolume(float volume) {
    panoMediaPlayer->Sound().SetVolume(volume);
    return true;
}

bool SkyboxVideoManager::SeekTo(double seconds, bool precise) {
    panoMediaPlayer->Seek(seconds, precise);
    return true;
}

bool SkyboxVideoManager::SeekBy(double seconds) { return SeekTo(panoMediaPlayer->CurrentTime() + seconds, true); }

bool SkyboxVideoManager::Freeze(bool on) {
    panoMediaPlayer->SetRate(on ? 0 : 1);
    return true;
}

std::optional<MediaTime> SkyboxVideoManager::Time() const {
    return MediaTime{panoMediaPlayer->CurrentTime(), panoMediaPlayer->Duration(),    panoMediaPlayer->IsPlaying(),
                     panoMediaPlayer->Loops(),       panoMediaPlayer->HasSlowLine(), pausedForOthers};
}

} // namespace lumora
