#pragma once

#include "skin/elements/SkinElementSubComponent.h"
#include "skin/films/IVideoBackend.h"

#include <memory>
#include <optional>

namespace lumora {

class SkinPicture;
class SkinVideoControl;
class WebPlayerVideoBackend;

/// "media/intro.mp4" for a path on the author's machine; any other address stays.
std::string RemapAbsoluteToMediaFolder(const std::string& address);

/// A film in a skin, behind its poster until it plays. Nothing is opened while the element is hidden: actions are
/// carried out when it is shown.
class SkinElementVideo : public SkinElementSubComponent, public ScriptTarget {
public:
    void InitElement() override;
    void UpdateSize(float width, float height) override;
    bool SetValue(const std::string& address, const std::string& kind) override;
    std::optional<std::string> Content() const override { return fileOrUrl; }
    void TakeBackContent(const std::string& authored) override;
    std::string GetState() const override;
    void SetState(std::string_view json) override;
    void OnEnable() override;
    /// A film that is to be heard alone silences this one.
    void Update() override;
    void OnDisable() override;
    void OnDestroy() override { backend.reset(); }

    /// An empty address means the present film. Without `start`, the author's setting decides whether it plays.
    void OpenVideo(const std::string& address, std::optional<bool> start = {});
    /// For a click of the user, which other devices repeat.
    void PlayOrPause();
    IVideoBackend* Backend() const { return backend.get(); }
    const std::string& FileOrUrl() const { return fileOrUrl; }

    bool Play(const PlayRequest& request = {}) override;
    bool Pause() override;
    bool Stop() override;
    bool Mute(bool on) override;
    bool ToggleMute() override { return Mute(backend && !backend->IsMuted()); }
    bool SetVolume(float volume) override;
    bool SeekTo(double seconds, bool precise) override;
    bool SeekBy(double seconds) override { return backend && SeekTo(backend->Time().current + seconds, true); }
    bool Freeze(bool on) override;
    std::optional<MediaTime> Time() const override { return backend ? backend->Time() : MediaTime(); }

private:
    /// Null unless the film is on YouTube or Vimeo.
    WebPlayerVideoBackend* WebPlayer() const;
    bool OpensByItself() const;
    void DoWhatWaits();
    void OnBackendEvent(VideoBackendEvent event);
    void ShowPoster(bool on);

    std::unique_ptr<IVideoBackend> backend;
    Subscription listening;
    Ref<SkinPicture> posterImage;
    Ref<SkinVideoControl> videoControl;
    std::string fileOrUrl;
    /// The address and title of the open film, without user and password.
    std::string videoUrl, videoTitle;
    bool autoplay = false, unloadOnHide = false;
    bool pendingOpen = false, pendingPlay = false, ended = false;
    /// The film's time was set: the poster leaves as soon as there is a picture, also when the film does not play.
    bool sought = false;
    /// The event "Open" was sent for the statistics, and "Close" was not yet.
    bool announced = false;
};

} // namespace lumora
