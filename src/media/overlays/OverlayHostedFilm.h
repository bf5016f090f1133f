#pragma once

#include "media/overlays/MediaOverlay.h"
#include "ui/web/HostedFilm.h"

namespace lumora {

/// The film of an overlay at a video service. It plays in the browser panel, and both end together.
class OverlayHostedFilm : public Component, public ScriptTarget {
public:
    /// Adds the component. False, with nothing added, when the overlay has another kind of film.
    static bool AddTo(MediaOverlay& overlay);
    void Update() override;
    void OnDisable() override;

    bool Play(const PlayRequest&) override { return Command("play"); }
    bool Pause() override;
    bool Stop() override { return SeekTo(0, true) && Pause(); }
    bool Mute(bool on) override { return Command((muted = on) ? "mute" : "unmute"); }
    bool ToggleMute() override { return Mute(!muted); }
    bool SetVolume(float volume) override { return Command("volume", volume); }
    bool SeekTo(double seconds, bool) override { return Command("seek", seconds); }
    bool SeekBy(double seconds) override { return Command("seekrelative", seconds); }
    std::optional<MediaTime> Time() const override;

private:
    MediaOverlay& Overlay() const { return *Get<MediaOverlay>(); }
    void Open(bool autoplay);
    bool Command(const char* command, double value = 0);
    void Ended();

    Ref<HostedFilm> film;
    /// 0: plays without end; above 0: that many times; -1: once, when it is started.
    int loopMode = 0, loopCounter = 0;
    bool opened = false, muted = false, pausedForOthers = false;
};

} // namespace lumora
