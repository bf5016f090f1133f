#pragma once

#include "engine/base/Pending.h"
#include "engine/sound/MediaSource.h"
#include "engine/sound/MediaThread.h"
#include "engine/sound/SoundFeed.h"

#include <memory>
#include <string>

namespace lumora {

/// A sound file, decoded a little ahead of what is heard. Its first seconds stay in memory: it starts and repeats
/// without a gap, a short one needs no thread, and an hour takes no more room than a minute.
class SoundClip : public SoundFeed {
public:
    /// `opened` is given why it can't be played, or an empty text once its beginning is there.
    SoundClip(MediaSource source, Pending<std::string>::Giver opened);

    Layout GetLayout() const override { return Layout::Stereo; }
    size_t Read(std::span<float> samples) override;

    /// How often it plays to its end from now on; 0: without end.
    void SetPlays(int count);
    void Seek(double seconds);
    double Time() const;
    double Duration() const;
    /// Its last round is over: it gives nothing more until it is sought.
    bool Finished() const;
    /// Why it broke off. Told once.
    std::string TakeError();
    /// All of a short sound, to be played beside it; null for a long one.
    std::shared_ptr<SoundFeed> Copy() const;

private:
    struct Samples;
    class Decoding;
    std::shared_ptr<Samples> shared;
    MediaThread thread;
};

} // namespace lumora
