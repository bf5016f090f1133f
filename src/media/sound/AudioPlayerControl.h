#pragma once

#include "media/sound/DirectionalAudio.h"
#include "scripts/ScriptTarget.h"

#include <string>

namespace lumora {

/// A sound of a tour. Fetches it when it is first needed, in the tour's language, and does what scripts say.
class AudioPlayerControl : public Component, public ScriptTarget {
public:
    /// Adds a sound with its DirectionalAudio, and its source on a child. `url` is the address as the tour writes it.
    static AudioPlayerControl& AddTo(Object& object, std::string url, int loop);
    SoundSource& Source() const { return *Direction().source; }
    DirectionalAudio& Direction() const { return *Get<DirectionalAudio>(); }
    const std::string& Url() const { return url; }
    /// 0: plays without end; above 0: that many times; -1: once, and never by itself.
    int Loop() const { return loop; }

    /// Loads the sound before its first play. After a failure this tries again.
    void Load();
    /// A sentence with the sound's file and the reason why it could not be played.
    std::string Failure(const lumora::Failure& reason) const;
    /// Nobody listens to it.
    bool isBackground = false;
    /// The sound was paused or stopped by a script or user since this was last cleared.
    bool autoPlaySuppressed = false;
    /// Whether the author has heard already that the file is missing.
    bool authorKnows = false;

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
    lumora::Address Address() const;
    void Open();

    std::string url;
    lumora::Address loadedUrl;
    int loop = -1;
    bool wasPlayingBeforeFreeze = false;
};

} // namespace lumora
