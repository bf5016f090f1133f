#pragma once

#include "ui/web/PageFrame.h"
#include "ui/web/VideoWebPlayer.h"

namespace lumora {

/// Beside a PageFrame: the film that its page plays, as that has last told of it.
class HostedFilm : public Component {
public:
    /// Begin with Load, once all listeners are there.
    static HostedFilm& AddTo(PageFrame& frame);
    void Load(const std::string& embedUrl, VideoService service);

    /// One of VideoWebPlayer's. What comes before the page has loaded is kept for it.
    void Command(std::string command, double value = 0);
    Event<const VideoWebPlayer::WebPlayerMessage&> onMessage;

    double currentTime = 0, duration = 0;
    bool isPlaying = false;

private:
    void Hear(const std::string& text);
    void SendCommands();

    std::vector<std::pair<std::string, double>> commands;
};

} // namespace lumora
