#include "skin/films/MediaPlayerVideoBackend.h"

#include "content/TellAuthor.h"
#include "engine/net/Http.h"
#include "foundation/language/LanguageTools.h"
#include "foundation/language/Reasons.h"
#include "foundation/storage/Addresses.h"
#include "foundation/storage/VideoAddresses.h"
#include "foundation/values/TextValues.h"
#include "media/films/FilmFiles.h"
#include "media/films/WaitingRing.h"
#include "skin/elements/SkinElement.h"
#include "skin/reading/SkinCreator.h"
#include "ui/dialogs/ViewMessage.h"
#include "ui/switches/SceneSwitches.h"

namespace lumora {

MediaPlayerVideoBackend::MediaPlayerVideoBackend(SkinElement& element, bool loop)
    : mediaPlayer(element.GetObject().Add<VideoPlayer>()),
      videoDisplay(element.AddGraphic("Film").GetObject().Add<Picture>()) {
    videoDisplay->pointerTarget = false;
    videoDisplay->SetEnabled(false);
    WaitingRing::AddTo(element.AddGraphic("Wait"), mediaPlayer);
    mediaPlayer.SetLoop(loop);
    mediaPlayer.soundAlone = true;
    element.GetObject().Add<MuteForMenu>();
    auto tell = [this](Event<>& heard, VideoBackendEvent event) {
        listening.push_back(heard.Add([this, event] { onEvent(event); }));
    };
    tell(mediaPlayer.onReady, VideoBackendEvent::Opened);
    tell(mediaPlayer.onStarted, VideoBackendEvent::Playing);
    tell(mediaPlayer.onPaused, VideoBackendEvent::Paused);
    tell(mediaPlayer.onFinished, VideoBackendEvent::Ended);
    listening.push_back(mediaPlayer.onFirstFrame.Add([this] { ShowFilm(true); }));
    listening.push_back(mediaPlayer.onError.Add([this](const Failure& reason) { OnError(reason); }));
}

void MediaPlayerVideoBackend::Open(const Address& whole, bool autoStart) {
    ShowFilm(false);
    address = WithoutCredentials(whole.Text());
    OpenFilm(mediaPlayer, whole, autoStart);
    if (float start = ConvertToSeconds(GetUrlParameter(whole.Text(), "t")); start > 0) mediaPlayer.Seek(start);
}

void MediaPlayerVideoBackend::Close() {
    mediaPlayer.Close();
    ShowFilm(false);
    onEvent(VideoBackendEvent::Closed);
}

void MediaPlayerVideoBackend::OnError(const Failure& reason) {
    ShowFilm(false);
    TellAuthor("video", mediaPlayer.Get<SkinElement>()->skin_id, address, reason, SkinCreator::ReportMistake);
    ViewMessage::ShowMessageAfterLoad(
        LanguageTools::GetTranslation("Film/Failed", {}, {FileNameForUser(address), ReasonForUser(reason)}), 5);
    onEvent(VideoBackendEvent::Failed);
}

void MediaPlayerVideoBackend::ShowFilm(bool on) {
    videoDisplay->SetEnabled(on);
    videoDisplay->SetTexture(on ? mediaPlayer.GetTexture() : nullptr);
    OnUpdateSize(room);
}

void MediaPlayerVideoBackend::OnUpdateSize(glm::vec2 size) {
    room = size;
    if (!videoDisplay->GetTexture()) return;
    StereoPacking stereo = CreateMediaReference(address).stereo;
    glm::vec2 part(stereo == StereoPacking::LeftRight ? 0.5f : 1, stereo == StereoPacking::TopBottom ? 0.5f : 1);
    MaterialPtr eyes = part == glm::vec2(1) ? nullptr : std::make_shared<Material>("eye-pair");
    // The left eye's half is the left or the upper one.
    if (eyes) eyes->Set("_Apart", {1 - part.x, part.y - 1, 0, 0});
    videoDisplay->SetMaterial(eyes);
    glm::vec2 film = glm::vec2(mediaPlayer.FrameSize()) * part, fits = room / film;
    videoDisplay->SetPart({{0, 1 - part.y}, part});
    videoDisplay->Place().Pin({0.5f, 0.5f}, {0, 0}, film * std::min(fits.x, fits.y));
}

MediaTime MediaPlayerVideoBackend::Time() const {
    return {mediaPlayer.CurrentTime(), mediaPlayer.Duration(), mediaPlayer.IsPlaying(), mediaPlayer.Loops(),
            mediaPlayer.HasSlowLine()};
}

double MediaPlayerVideoBackend::BufferedUntil() const {
    auto ranges = mediaPlayer.Buffered();
    return ranges.empty() ? 0 : ranges.back().second;
}

} // namespace lumora
