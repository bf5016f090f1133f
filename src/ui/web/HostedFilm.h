#pragma once

#include "ui/web/PageFrame.h"
#include "ui/web/VideoWebPlayer.h"

namespace lumora {

/// Beside a PageFrame: the film that its page plays, in the state that the page has last reported.
class HostedFilm : public Component {
public:
    /// Adds the film. Call Load once all listeners are there.
    static HostedFilm& AddTo(PageFrame& frame);
    void Load(const std::string& embedUrl, VideoService service);

    /// A command of VideoWebPlayer. Commands before the page has loaded are kept until then.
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
