/*
 * Plays a film in a hosted player page: commands go to the page, and its messages come back as
 * backend events. Open builds the page, listens to it and loads the film last. Time and Freeze
 * read the state kept in the film, so a command shows there only when that state changes.
 */
#include "skin/pages/WebPlayerVideoBackend.h"

#include "foundation/edition/Customization.h"
#include "skin/elements/SkinElement.h"
#include "ui/switches/SceneSwitches.h"

namespace lumora {

void WebPlayerVideoBackend::Open(const Address& address, bool autoStart) {
    if (film) film->GetObject().Destroy();
    if (!Customization::Get().appSettings.allowWeb) return;
    PageFrame& frame = PageFrame::AddTo(element.AddGraphic("WebPlayer-" + element.skin_id));
    frame.View().GetPicture().SetRadii(element.CornerRadii());
    // Without the service's controls, clicks are the element's.
    frame.View().SetInteractive(options.controls);
    frame.View().GetObject().Add<MuteForMenu>();
    film = HostedFilm::AddTo(frame);
    listening.clear();
    // Both subscriptions exist before Load, so no early message is missed.
    listening.push_back(film->onMessage.Add([this](auto& message) { NotifyMessage(message); }));
    listening.push_back(frame.onSettled.Add(
        [this](bool shown) { onEvent(shown ? VideoBackendEvent::Opened : VideoBackendEvent::Failed); }));
    if (volume != 1) SetVolume(volume);
    if (options.muted) SetMuted(true);
    // The options go into the address, so autoplay and muting must be set before BuildEmbedUrl.
    options.autoplay = autoStart;
    embedUrl = VideoWebPlayer::BuildEmbedUrl(VideoWebPlayer::ExtractVideoId(address.Text(), service), service, options);
    film->Load(embedUrl, service);
}

void WebPlayerVideoBackend::Close() {
    if (!film) return;
    film->GetObject().Destroy();
    listening.clear();
    onEvent(VideoBackendEvent::Closed);
}

void WebPlayerVideoBackend::Command(const char* command, double value) {
    if (film) film->Command(command, value);
}

void WebPlayerVideoBackend::NotifyMessage(const VideoWebPlayer::WebPlayerMessage& message) {
    if (message.type == "playing") onEvent(VideoBackendEvent::Playing);
    if (message.type == "paused") onEvent(VideoBackendEvent::Paused);
    if (message.type == "mediaended") onEvent(VideoBackendEvent::Ended);
}

void WebPlayerVideoBackend::Stop() {
    Pause();
    Seek(0, true);
    // Time reports this flag, so the stop shows without waiting for the page to answer.
    if (film) film->isPlaying = false;
}

void WebPlayerVideoBackend::Freeze(bool on) {
    // The condition also remembers whether the film was playing. Unfreezing plays only then and
    // clears the mark, so a film that was already paused stays paused.
    if (on && (playedBeforeFreeze = Time().playing)) Pause();
    if (!on && std::exchange(playedBeforeFreeze, false)) Play();
}

MediaTime WebPlayerVideoBackend::Time() const {
    return film ? MediaTime{film->currentTime, film->duration, film->isPlaying, options.loop} : MediaTime();
}

void WebPlayerVideoBackend::SetMuted(bool on) {
    options.muted = on;
    Command(on ? "mute" : "unmute");
    // A film that starts by itself would be heard before the page takes commands.
    if (film) film->Get<PageFrame>()->View().muted = on;
}

} // namespace lumora
