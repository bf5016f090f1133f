#include "skin/films/SkinElementVideo.h"

#include "engine/net/Http.h"
#include "engine/scene/MethodTable.h"
#include "foundation/ports/EventManager.h"
#include "foundation/ports/GuidedSession.h"
#include "foundation/ports/StateManager.h"
#include "media/sound/DirectionalAudio.h"
#include "scripts/MediaState.h"
#include "scripts/VRScript.h"
#include "skin/SkinGlobals.h"
#include "skin/elements/SkinElement.h"
#include "skin/films/MediaPlayerVideoBackend.h"
#include "skin/films/SkinVideoControl.h"
#include "skin/logic/SkinElementActions.h"
#include "skin/logic/SkinElementLogic.h"
#include "skin/pages/WebPlayerVideoBackend.h"
#include "skin/reading/SkinCreator.h"
#include "skin/types/SkinPicture.h"
#include "state/skin/SkinVariables.h"
#include "state/tour/TourState.h"

#include <nlohmann/json.hpp>

namespace lumora {

static const bool filmRepeatable =
    MethodTable::AddRepeatable<SkinElementVideo>("Play", [](SkinElementVideo& film, auto) { film.Play(); }) &&
    MethodTable::AddRepeatable<SkinElementVideo>("Pause", [](SkinElementVideo& film, auto) { film.Pause(); });

std::string RemapAbsoluteToMediaFolder(const std::string& address) {
    bool onDrive = address.size() >= 3 && std::isalpha(static_cast<unsigned char>(address[0])) && address[1] == ':' &&
                   (address[2] == '\\' || address[2] == '/');
    return onDrive || address.starts_with('/') ? "media/" + address.substr(address.find_last_of("/\\") + 1) : address;
}

void SkinElementVideo::InitElement() {
    SkinElement& element = Element();
    const ElementProperties& properties = element.elementDict;
    fileOrUrl = RemapAbsoluteToMediaFolder(properties.GetDictString("fileorurl"));
    autoplay = properties.GetDictInt("autoplay") == 1;
    unloadOnHide = properties.GetDictInt("unloadonhide") == 1;
    bool loop = properties.GetDictInt("loop") == 1;
    int controls = properties.GetDictInt("videocontrols");
    if (const std::string& type = properties.GetDictString("videotype"); type == "youtube" || type == "vimeo") {
        auto service = type == "youtube" ? VideoService::YouTube : VideoService::Vimeo;
        backend = std::make_unique<WebPlayerVideoBackend>(
            element, service, VideoWebPlayer::Options{.controls = controls == 1, .loop = loop});
        if (const std::string& id = properties.GetDictString("videoid"); !id.empty()) fileOrUrl = id;
    } else {
        backend = std::make_unique<MediaPlayerVideoBackend>(element, loop);
    }

    if (std::string poster = RemapAbsoluteToMediaFolder(properties.GetDictString("posterfile")); !poster.empty()) {
        posterImage = SkinPicture::Create(element, "Poster");
        posterImage->Borrow(SkinPictureSources::At(SkinGlobals::ResolveTourUrl(poster)), true);
    }
    SkinElement* hotspot = element.parentHotspot.Get();
    element.elementControl =
        VRScript::SetElementId(GetObject(), hotspot && hotspot->hotspot ? hotspot->hotspot->id : "", "Video",
                               element.skin_id, element.skin_type);
    listening = backend->onEvent.Add([this](VideoBackendEvent event) { OnBackendEvent(event); });
    backend->SetMuted(properties.GetDictInt("muted") == 1);
    if (!WebPlayer()) videoControl = SkinVideoControl::Build(*this, controls);
    UpdateSize(element.Content().Size().x, element.Content().Size().y);
    pendingOpen = OpensByItself();
    if (ActiveAndEnabled()) OnEnable();
}

WebPlayerVideoBackend* SkinElementVideo::WebPlayer() const {
    return dynamic_cast<WebPlayerVideoBackend*>(backend.get());
}

void SkinElementVideo::UpdateSize(float width, float height) {
    if (backend) backend->OnUpdateSize({width, height});
    if (posterImage) posterImage->Fit({width, height});
    if (videoControl) videoControl->Fit({width, height});
}

bool SkinElementVideo::SetValue(const std::string& address, const std::string& kind) {
    if (WebPlayer()) {
        if (address == fileOrUrl && backend->IsOpen()) return true;
        fileOrUrl = address;
        pendingOpen = false;
        address.empty() ? backend->Close() : OpenVideo({});
        return true;
    }
    // Skins of version 6 name no kind.
    if (kind.empty() || kind == "0") OpenVideo(address);
    return true;
}

void SkinElementVideo::TakeBackContent(const std::string& authored) {
    if (backend) backend->Close();
    fileOrUrl = authored;
    pendingPlay = false;
    pendingOpen = OpensByItself();
    if (ActiveAndEnabled()) OnEnable();
}

std::string SkinElementVideo::GetState() const {
    if (!backend || (!backend->IsOpen() && (pendingOpen || OpensByItself()))) return {};
    Json state;
    if (backend->IsOpen())
        WriteMediaTime(state, backend->Time());
    else
        state["closed"] = true;
    state["poster"] = posterImage && posterImage->GetObject().Active();
    return WriteJson(state);
}

void SkinElementVideo::SetState(std::string_view json) {
    auto state = ParseJson(json);
    bool playing = false, closed = false, poster = false;
    if (!backend || fileOrUrl.empty() || !state) return;
    // Whoever is led could not end a film that nobody else has started.
    if (Fill(*state, "closed", closed) && closed && backend->IsOpen()) TakeBackContent(fileOrUrl);
    if (!Fill(*state, "playing", playing)) return;
    // By itself it would open only some frames later, and at its start.
    if (pendingOpen || !backend->IsOpen()) OpenVideo({}, playing);
    FollowMediaTime(*state, *this);
    if (!playing && Fill(*state, "poster", poster) && poster) ShowPoster(true);
}

void SkinElementVideo::OpenVideo(const std::string& address, std::optional<bool> start) {
    if (!address.empty()) fileOrUrl = address;
    if (!backend) return;
    if (fileOrUrl.empty())
        return SkinCreator::ReportMistake(fmt::format("The element \"{}\" has no film to play", Element().skin_id));
    pendingOpen = !ActiveAndEnabled();
    pendingPlay = pendingOpen && start.value_or(false);
    if (pendingOpen) return;
    if (WebPlayer()) return backend->Open(TourState::tour.ServedAt(fileOrUrl), start.value_or(autoplay));
    Address whole = SkinGlobals::ResolveTourUrl(fileOrUrl);
    videoUrl = WithoutCredentials(whole.Text());
    backend->Open(whole, start.value_or(autoplay));
}

/// Whether the film opens without any action each time that the element is shown closed.
bool SkinElementVideo::OpensByItself() const { return (autoplay || WebPlayer()) && !fileOrUrl.empty(); }

void SkinElementVideo::OnEnable() {
    if (!pendingOpen && !pendingPlay) return;
    // Actions that show the element often set another film next, and a skin that is being built may still hide it. So
    // this waits.
    StartRoutine([this]() -> Routine {
        co_await Frames(2);
        DoWhatWaits();
        // Nobody would see the film behind the splash, or while its place is loading.
        Freeze(true);
        co_await Until([] { return !StateManager::IsFaded(); });
        Freeze(false);
    });
}

void SkinElementVideo::Update() {
    if (!backend) return;
    backend->Silence(bool(DirectionalAudio::soloist));
    if (sought && backend->HasPicture()) ShowPoster(false);
}

void SkinElementVideo::DoWhatWaits() {
    if (pendingOpen)
        OpenVideo({}, autoplay || pendingPlay);
    else if (pendingPlay)
        Play();
}

void SkinElementVideo::OnDisable() {
    if (!backend) return;
    backend->Freeze(false);
    MediaTime time = backend->Time();
    if (std::exchange(announced, false)) EventManager::onVideoEvent(videoUrl, videoTitle, "Close", float(time.current));
    if (GetObject().IsDestroyed()) return;
    if (unloadOnHide || WebPlayer()) {
        backend->Close();
        pendingOpen = OpensByItself();
    } else if (time.playing) {
        backend->Pause();
        pendingPlay = true;
    } else if (autoplay && ended) {
        pendingPlay = true;
    }
}

void SkinElementVideo::OnBackendEvent(VideoBackendEvent event) {
    using enum VideoBackendEvent;
    SkinElement& element = Element();
    if (event == Opened) {
        videoTitle = SkinVariables::GetText("lumo_video_title", "Title Unknown");
        announced = true;
        if (WebPlayer()) {
            videoUrl = WebPlayer()->EmbedUrl();
            ShowPoster(false);
        }
        EventManager::onVideoEvent(videoUrl, videoTitle, "Open", 0);
        EventManager::onMediaShown(GetObject(), true);
        return;
    }
    ended = event == Ended;
    if (event != Paused) ShowPoster(!WebPlayer() && (event != Playing || !backend->HasPicture()));
    // The film plays on every device by itself. Nobody has asked for what follows its end.
    using enum GuidedSession::Reach;
    GuidedSession::Unsent unsent(event == Ended ? ByTour : Everywhere);
    auto run = [&](const char* source) {
        if (element.elementActions) element.elementActions->HandleActions(source);
    };
    if (bool active = event == Playing; std::exchange(element.active, active) != active) {
        MarkLogicDirty(element);
        run(active ? "activate" : "deactivate");
    }
    if (event == Ended) run("mediaended");
}

void SkinElementVideo::ShowPoster(bool on) {
    sought = false;
    if (posterImage) posterImage->GetObject().SetActive(on);
}

void SkinElementVideo::PlayOrPause() {
    bool plays = !Time()->playing;
    GuidedSession::Get().SendClick("MediaButton", GetObject(), Type().name, plays ? "Play" : "Pause");
    plays ? Play() : Pause();
}

bool SkinElementVideo::Play(const PlayRequest&) {
    if (!backend) return true;
    if (!backend->IsOpen() || pendingOpen)
        OpenVideo({}, true);
    else if (pendingPlay = !ActiveAndEnabled(); !pendingPlay)
        backend->Play();
    return true;
}

bool SkinElementVideo::Pause() {
    pendingPlay = false;
    if (backend) backend->Pause();
    return true;
}

bool SkinElementVideo::Stop() {
    pendingOpen = pendingPlay = false;
    if (backend) backend->Stop();
    return true;
}

bool SkinElementVideo::Mute(bool on) {
    if (backend) backend->SetMuted(on);
    return true;
}

bool SkinElementVideo::SetVolume(float volume) {
    if (backend) backend->SetVolume(volume);
    return true;
}

bool SkinElementVideo::SeekTo(double seconds, bool precise) {
    if (backend) backend->Seek(seconds, precise);
    sought = backend && backend->IsOpen() && seconds > 0;
    return true;
}

bool SkinElementVideo::Freeze(bool on) {
    if (backend) backend->Freeze(on);
    return true;
}

} // namespace lumora
