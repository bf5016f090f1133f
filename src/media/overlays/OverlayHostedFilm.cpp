#include "media/overlays/OverlayHostedFilm.h"

#include "foundation/language/LanguageTools.h"
#include "foundation/language/ProjectTranslation.h"
#include "foundation/values/RecordValues.h"
#include "media/sound/DirectionalAudio.h"
#include "state/tour/NodeState.h"
#include "ui/web/WebViewHolder.h"

namespace lumora {

namespace {

/// The film's id at its service. The tour's own text may be a bare id, to which only the complete address adds the
/// service.
std::optional<std::pair<VideoService, std::string>> HostedFilmOf(const MediaOverlay& overlay) {
    std::string address = overlay.Address().Text(), named = ProjectTranslation::GetTranslation(overlay.options["url"]);
    auto service = VideoWebPlayer::DetectVideoType(address);
    if (service) return std::pair(*service, VideoWebPlayer::ExtractVideoId(address, *service));
    service = VideoWebPlayer::DetectVideoType(overlay.options["x_url"]);
    if (service && named.find_first_of("/.") == named.npos) return std::pair(*service, named);
    return {};
}

} // namespace

bool OverlayHostedFilm::AddTo(MediaOverlay& overlay) {
    if (!HostedFilmOf(overlay)) return false;
    auto& self = overlay.GetObject().Add<OverlayHostedFilm>();
    self.loopMode = GetDictInt(overlay.options, "loop");
    if (overlay.IsIsolated()) DirectionalAudio::soloist = self;
    overlay.onAddressChanged.Add(self, [&self] { self.Open(true); });
    overlay.onOpenWanted.Add(self, [&self](bool open) { open ? self.Play({}) : self.Pause(); });
    overlay.onClicked.Add(self, [&self] {
        if (self.Overlay().clickMode == 2) self.Time()->playing ? self.Pause() : self.Play({});
    });
    return true;
}

void OverlayHostedFilm::Open(bool autoplay) {
    MediaOverlay& overlay = Overlay();
    auto named = HostedFilmOf(overlay);
    if (!named) return;
    auto* holder = WebViewHolder::Instance();
    if (!holder) return overlay.Fail(LanguageTools::GetTranslation("Hotspot/CannotOpen"));
    auto positive = [&](const char* key, float otherwise) {
        float value = GetDictFloat(overlay.options, key);
        return value > 0 ? value : otherwise;
    };
    film = holder->ShowVideoEmbed(positive("fov", 70), positive("distance", WebViewHolder::SizesFor({}).distance));
    opened = true;
    film->onMessage.Add(*this, [this](auto& message) {
        if (message.type == "mediaended") Ended();
    });
    PageFrame& frame = *film->Get<PageFrame>();
    frame.onSettled.Add(*this, [&overlay, &frame](bool shown) {
        shown ? overlay.Shown(frame.View().PageSize()) : overlay.Fail(frame.Failure(), frame.Reason());
    });
    auto& [service, id] = *named;
    film->Load(VideoWebPlayer::BuildEmbedUrl(id, service, {autoplay, true, loopMode == 0}), service);
}

void OverlayHostedFilm::OnDisable() {
    opened = false;
    if (film) WebViewHolder::The().HideWebView(false);
}

void OverlayHostedFilm::Update() {
    // A script may have hidden the film.
    if (!Overlay().Plane().GetObject().ActiveInScene()) return OnDisable();
    if (!opened) return Open(loopMode != -1);
    if (!film) return Overlay().Close();
    if (Overlay().Hears(Key::Space)) film->isPlaying ? Pause() : Play({});
    bool givesWay = NodeState::mediaPlayingIsolated && !Overlay().IsIsolated();
    if (givesWay && film->isPlaying && !std::exchange(pausedForOthers, true)) Command("pause");
    if (!givesWay && std::exchange(pausedForOthers, false)) Command("play");
}

bool OverlayHostedFilm::Command(const char* command, double value) {
    if (film) film->Command(command, value);
    return true;
}

bool OverlayHostedFilm::Pause() {
    pausedForOthers = false;
    return Command("pause");
}

std::optional<MediaTime> OverlayHostedFilm::Time() const {
    return film ? MediaTime{film->currentTime, film->duration, film->isPlaying, loopMode == 0} : MediaTime();
}

void OverlayHostedFilm::Ended() {
    if (loopMode == 0) return;
    if (++loopCounter < loopMode) return void(SeekTo(0, true) && Play({}));
    loopCounter = 0;
    if (loopMode > 0 && Overlay().IsIsolated()) return Overlay().Close();
    if (loopMode < 0 || Overlay().options["resetafterplay"] == "1") Stop();
}

} // namespace lumora
