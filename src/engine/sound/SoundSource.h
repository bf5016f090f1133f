#pragma once

#include "engine/base/Event.h"
#include "engine/base/Pending.h"
#include "engine/net/Address.h"
#include "engine/scene/Component.h"
#include "engine/sound/SoundFeed.h"

#include <bitset>
#include <memory>
#include <string>

namespace lumora {

class SoundClip;

/// The reasons why a sound can be muted. It stays silent as long as any of them holds.
enum class MuteReason { User, Menu, Overlay, FirstFrame };

/// Plays a sound: into both ears as it is, or from a place. A hidden source rests.
class SoundSource : public Component {
public:
    /// Opens a file or a web address, which is decoded beside the frame. A source that is playing goes on with the new
    /// sound.
    void Open(Address address);
    /// Plays from a feed; null: from none. The feed is read only while the source plays, muted or not.
    void SetFeed(std::shared_ptr<SoundFeed> feed);
    /// Whether there is a feed, or a sound that has come or is on its way. A sound that failed counts as gone.
    bool IsOpen() const { return feed != nullptr; }
    bool IsReady() const { return ready; }

    /// Plays on from the present place. A sound that has not come yet starts when it is there.
    void Play();
    /// Plays the sound from its start, in addition to what is still heard of it: for clicks.
    void PlayOneShot();
    void Pause();
    /// Stops and goes back to the start.
    void Stop();
    bool IsPlaying() const { return playing; }
    /// Whether a sound is heard, or soon will be, that comes to an end.
    bool PlaysToItsEnd() const { return playing && clip && plays > 0 && ActiveAndEnabled(); }
    /// Seconds from the moment when the mixer reads a sample until it is heard.
    double Latency() const;

    // Goes to this second of a sound that was opened.
    void Seek(double seconds);
    double CurrentTime() const;
    double Duration() const;
    /// How often the sound plays to its end; 0: without end.
    void SetPlays(int count);
    void SetLoop(bool on) { SetPlays(on ? 0 : 1); }
    bool Loops() const { return plays == 0; }

    /// From 0 to 1.
    void SetVolume(float volume);
    float Volume() const { return volume; }
    void SetMuted(MuteReason reason, bool on);
    bool IsMuted(MuteReason reason) const { return muted[size_t(reason)]; }
    /// The object from which the sound is heard; null: it goes into both ears as it is.
    void SetPlace(Object* from);
    /// Marks the sound as a person who speaks.
    void SetSpeech(bool on);

    Event<> onReady, onFinished;
    Event<const Failure&> onError;

    /// The source's turn comes after everything that turns the view.
    static constexpr int updateOrder = 1500;
    void OnEnable() override { TellMixer(); }
    void LateUpdate() override;
    void OnDisable() override { LeaveMixer(); }
    void OnDestroy() override { SetFeed(nullptr); }

private:
    void TellMixer();
    void LeaveMixer();
    void Fail(const Failure& reason);

    std::shared_ptr<SoundFeed> feed;
    /// The feed as a clip, or null when it is none.
    std::shared_ptr<SoundClip> clip;
    Pending<Failure> opening;
    Ref<Object> place;
    int voice = 0, plays = 1;
    float volume = 1;
    std::bitset<4> muted;
    bool ready = false, playing = false, speech = false;
};

} // namespace lumora
