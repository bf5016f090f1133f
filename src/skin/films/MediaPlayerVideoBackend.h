#pragma once

#include "engine/ui/Graphic.h"
#include "engine/video/VideoPlayer.h"
#include "skin/films/IVideoBackend.h"

namespace lumora {

class SkinElement;

/// Plays files and streams with the engine's player, whole and in the middle of the element.
class MediaPlayerVideoBackend : public IVideoBackend {
public:
    MediaPlayerVideoBackend(SkinElement& element, bool loop);

    void Open(const Address& address, bool autoStart) override;
    void Close() override;
    bool IsOpen() const override { return mediaPlayer.IsOpen(); }
    bool IsReady() const override { return mediaPlayer.IsReady(); }
    bool HasPicture() const override { return mediaPlayer.GetTexture() != nullptr; }
    void OnUpdateSize(glm::vec2 size) override;

    void Play() override { mediaPlayer.Play(); }
    void Pause() override { mediaPlayer.Pause(); }
    void Stop() override { mediaPlayer.Stop(); }
    void Seek(double seconds, bool exact) override { mediaPlayer.Seek(seconds, exact); }
    void Freeze(bool on) override { mediaPlayer.SetRate(on ? 0 : 1); }
    MediaTime Time() const override;
    double BufferedUntil() const override;

    void SetMuted(bool on) override { mediaPlayer.Sound().SetMuted(MuteReason::User, on); }
    bool IsMuted() const override { return mediaPlayer.Sound().IsMuted(MuteReason::User); }
    void SetVolume(float volume) override { mediaPlayer.Sound().SetVolume(volume); }
    void Silence(bool on) override { mediaPlayer.Sound().SetMuted(MuteReason::Overlay, on); }

private:
    void ShowFilm(bool on);
    void OnError(const Failure& reason);

    /// On the element's own object, so that it can be used until the element ends.
    VideoPlayer& mediaPlayer;
    Ref<Picture> videoDisplay;
    std::vector<Subscription> listening;
    /// The film's address without user and password.
    std::string address;
    glm::vec2 room{0};
};

} // namespace lumora
