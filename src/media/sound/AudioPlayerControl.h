#pragma once

#include "media/sound/DirectionalAudio.h"
#include "scripts/ScriptTarget.h"

#include <string>

namespace lumora {

/// One sound of a tour: fetches it when it is first wanted, in the tour's language, and does what scripts say.
class AudioPlayerControl : public Component, public ScriptTarget {
public:
    /// With its DirectionalAudio, and its source on a child. `url` is as the tour writes it.
    static AudioPlayerControl& AddTo(Object& object, std::string url, int loop);
    SoundSource& Source() const { return *Direction().source; }
    DirectionalAudio& Direction() const { return *Get<DirectionalAudio>(); }
    const std::string& Url() const { return url; }
    /// 0: without end; above: so often; -1: once, and never by itself.
    int Loop() const { return loop; }

    /// Ahead of its first play. After a failure it tries again.
    void Load();
    /// A sentence on why it could not be played, which names its file.
    std::string Failure(const std::string& reason) const;
    /// It was paused or stopped by order since this was last cleared.
    bool autoPlaySuppressed = false;

    bool Play(const PlayRequest& request) override;
    bool Pause() override;
    bool Stop() override;
    bool Mute(bool on) override;
    bool ToggleMute() override { return Mute(!Source().IsMuted(MuteReason::User)); }
    bool SetVolume(float volume) override;
    bool SeekTo(double seconds, bool precise) override;
    bool SeekBy(double seconds) override { return SeekTo(Source().CurrentTime() + seconds, true); }
    bool Freeze(bool on) override;
    std::optional<MediaTime> Time() const override;

private:
    std::string Address() const;
    void Open();

    std::string url, loadedUrl;
    int loop = -1;
    bool wasPlayingBeforeFreeze = false;
};

} // namespace lumora
