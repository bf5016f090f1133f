#pragma once

#include "engine/base/Pending.h"
#include "engine/sound/MediaSource.h"
#include "engine/sound/MediaThread.h"
#include "engine/sound/SoundFeed.h"

#include <memory>
#include <string>

namespace lumora {

/// A sound file, decoded a little ahead of what is heard. Its first seconds stay in memory: so it starts and repeats
/// without a gap, a short sound needs no thread, and an hour takes no more room than a minute.
class SoundClip : public SoundFeed {
public:
    /// `opened` gets the reason why the file can't be played, or an empty text once its beginning is there.
    SoundClip(MediaSource source, Pending<Failure>::Giver opened);

    Layout GetLayout() const override { return Layout::Stereo; }
    size_t Read(std::span<float> samples) override;

    /// How often the sound plays to its end from now on; 0: without end.
    void SetPlays(int count);
    void Seek(double seconds);
    double Time() const;
    double Duration() const;
    /// Whether the last round is over: the clip stays silent until the next seek.
    bool Finished() const;
    /// The reason why the sound broke off. Returned only once.
    Failure TakeError();
    /// Another feed with the whole of a short sound, to be played at the same time; null for a long sound.
    std::shared_ptr<SoundFeed> Copy() const;

private:
    struct Samples;
    class Decoding;
    std::shared_ptr<Samples> shared;
    MediaThread thread;
};

} // namespace lumora
