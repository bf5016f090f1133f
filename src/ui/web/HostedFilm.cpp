#include "ui/web/HostedFilm.h"

#include "engine/net/Http.h"
#include "state/tour/TourState.h"

namespace lumora {

HostedFilm& HostedFilm::AddTo(PageFrame& frame) {
    auto& film = frame.GetObject().Add<HostedFilm>();
    frame.useKeyboard = false;
    frame.notLoaded = "Film/NotLoaded";
    WebPage& page = frame.View().Page();
    page.followsNewWindows = false;
    page.needsFrames = true;
    // The page's messages go to the film alone.
    page.onMessage.Remove(frame);
    page.onMessage.Add(film, [&film](const std::string& text) { film.Hear(text); });
    frame.onSettled.Add(film, [&film](bool shown) {
        film.isPlaying &= shown;
        film.SendCommands();
    });
    return film;
}

void HostedFilm::Load(const std::string& embedUrl, VideoService service) {
    // The frame then shows the reason, and starts no browser.
    if (!Http::MayReach(embedUrl)) return Get<PageFrame>()->Show(TourState::Named(embedUrl));
    Get<PageFrame>()->Show(TourState::tour.ServedAt(VideoWebPlayer::hosts.origin + "/"),
                           VideoWebPlayer::BuildPlayerPage(embedUrl, service));
}

void HostedFilm::Command(std::string command, double value) {
    std::erase_if(commands, [&](auto& earlier) { return earlier.first == command; });
    commands.emplace_back(std::move(command), value);
    SendCommands();
}

void HostedFilm::SendCommands() {
    PageFrame& frame = *Get<PageFrame>();
    if (frame.GetState() != PageFrame::State::Shown) return;
    for (auto& [command, value] : std::exchange(commands, {}))
        VideoWebPlayer::ExecuteCommand(frame.View().Page(), command, value);
}

void HostedFilm::Hear(const std::string& text) {
    auto message = VideoWebPlayer::ParseMessage(text);
    if (!message) return;
    if (message->type == "timeupdate") {
        currentTime = message->currentTime;
        duration = message->duration;
    } else if (message->type == "playing" || message->type == "paused" || message->type == "mediaended") {
        isPlaying = message->type == "playing";
    }
    onMessage(*message);
}

} // namespace lumora
