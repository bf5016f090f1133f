#pragma once

#include "skin/films/IVideoBackend.h"
#include "ui/web/HostedFilm.h"

namespace lumora {

class SkinElement;

/// Plays a film of YouTube or Vimeo in a page that fills the element. It only knows the state that the page has last
/// reported.
class WebPlayerVideoBackend : public IVideoBackend {
public:
    WebPlayerVideoBackend(SkinElement& element, VideoService service, VideoWebPlayer::Options options)
        : element(element), service(service), options(options) {}

    /// The film's id, or its address at the service.
    void Open(const Address& address, bool autoStart) override;
    void Close() override;
    bool IsOpen() const override { return bool(film); }
    bool IsReady() const override { return film && film->Get<PageFrame>()->GetState() == PageFrame::State::Shown; }
    void OnUpdateSize(glm::vec2) override {}
    /// The address of the video service's player.
    const std::string& EmbedUrl() const { return embedUrl; }

    void Play() override { Command("play"); }
    void Pause() override { Command("pause"); }
    void Stop() override;
    void Seek(double seconds, bool) override { Command("seek", seconds); }
    void Freeze(bool on) override;
    MediaTime Time() const override;
    double BufferedUntil() const override { return 0; }

    void SetMuted(bool on) override;
    bool IsMuted() const override { return options.muted; }
    void SetVolume(float newVolume) override { Command("volume", volume = newVolume); }
    void Silence(bool on) override {
        if (film) film->Get<PageFrame>()->View().muted = on || options.muted;
    }

private:
    void Command(const char* command, double value = 0);
    void NotifyMessage(const VideoWebPlayer::WebPlayerMessage& message);

    SkinElement& element;
    VideoService service;
    VideoWebPlayer::Options options;
    Ref<HostedFilm> film;
    std::vector<Subscription> listening;
    std::string embedUrl;
    float volume = 1;
    bool playedBeforeFreeze = false;
};

} // namespace lumora
