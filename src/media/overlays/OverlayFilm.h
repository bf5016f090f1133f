#pragma once

#include "engine/video/VideoPlayer.h"
#include "images/ImageView.h"
#include "media/overlays/MediaOverlay.h"

namespace lumora {

class MediaControlPanel;

/// The film of an overlay: its poster, its bar, how often it plays, and for which other media it pauses.
class OverlayFilm : public Component, public ScriptTarget {
public:
    static OverlayFilm& AddTo(MediaOverlay& overlay);
    void Update() override;

    bool Play(const PlayRequest& request) override;
    bool Pause() override;
    bool Stop() override;
    bool Mute(bool on) override;
    bool ToggleMute() override { return Mute(!player->Sound().IsMuted(MuteReason::User)); }
    bool SetVolume(float volume) override;
    bool SeekTo(double seconds, bool precise) override;
    bool SeekBy(double seconds) override { return SeekTo(player->CurrentTime() + seconds, true); }
    bool Freeze(bool on) override;
    std::optional<MediaTime> Time() const override;
    /// Whether it is only paused for the menu or for another medium, and goes on after that.
    bool HasMadeWay() const { return pausedForOthers; }

private:
    MediaOverlay& Overlay() const { return *Get<MediaOverlay>(); }
    /// The film's ids and its file's name. All of them may hold the marks that tell how the film is packed.
    std::string Names() const;
    bool HasMark(std::string_view mark) const;
    void AddSound();
    void AddPoster();
    void AddBar();
    void MediaLoad();
    void ShowFirstFrame();
    void ShowBarAlone();
    void ShowBar();
    void FitBar();
    void ShowAllAround();
    void ShowFlat(glm::vec2& pixels);
    void AddMask(Picture& picture);
    void Ended();
    void Failed(const Failure& reason);
    void Tell(const char* what) const;

    Ref<VideoPlayer> player;
    Ref<Rectangle> screen;
    Ref<Object> sphere;
    Ref<ImageView> poster;
    Ref<MediaControlPanel> panel;
    std::vector<AnimImageHandle> masks;
    /// 0: plays without end; above 0: that many times; -1: once, when it is started.
    int loopMode = 0, loopCounter = 0;
    bool pausedForOthers = false;
};

} // namespace lumora
