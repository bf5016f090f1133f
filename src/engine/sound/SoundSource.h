#pragma once

#include "engine/base/Event.h"
#include "engine/base/Pending.h"
#include "engine/scene/Component.h"
#include "engine/sound/SoundFeed.h"

#include <bitset>
#include <memory>
#include <string>

namespace lumora {

class SoundClip;

/// Why something is silent. It stays so while any of them holds.
enum class MuteReason { User, Menu, Overlay, FirstFrame };

/// Plays one sound: into both ears as it is, or from a place. While it is hidden it rests.
class SoundSource : public Component {
public:
    /// A file or a web address, decoded beside the frame while it plays. One that plays goes on with the new sound.
    void Open(std::string address);
    /// Null: none. A feed is read only while the source plays, muted or not.
    void SetFeed(std::shared_ptr<SoundFeed> feed);
    /// It has a feed, or a sound that is on its way or there. One that failed is gone.
    bool IsOpen() const { return feed != nullptr; }
    bool IsReady() const { return ready; }

    /// From where it stands. A sound that is not there yet starts when it is.
    void Play();
    /// From the start, beside whatever of it is still heard: for clicks.
    void PlayOneShot();
    void Pause();
    /// Back to the start.
    void Stop();
    bool IsPlaying() const { return playing; }
    /// Seconds from the moment when the mixer reads a sample until it is heard.
    double Latency() const;

    // Of a sound that was opened; seconds.
    void Seek(double seconds);
    double CurrentTime() const;
    double Duration() const;
    /// How often it plays to its end; 0: without end.
    void SetPlays(int count);
    void SetLoop(bool on) { SetPlays(on ? 0 : 1); }

    /// From 0 to 1.
    void SetVolume(float volume);
    float Volume() const { return volume; }
    void SetMuted(MuteReason reason, bool on);
    bool IsMuted(MuteReason reason) const { return muted[size_t(reason)]; }
    /// Where it is heard from; null: into both ears as it is.
    void SetPlace(Object* from);
    /// It is somebody who speaks.
    void SetSpeech(bool on);

    Event<> onReady, onFinished;
    Event<const std::string& /*reason*/> onError;

    /// After everything that turns the view.
    static constexpr int updateOrder = 1500;
    void OnEnable() override { TellMixer(); }
    void LateUpdate() override;
    void OnDisable() override { LeaveMixer(); }
    void OnDestroy() override { SetFeed(nullptr); }

private:
    void TellMixer();
    void LeaveMixer();
    void Fail(std::string reason);

    std::shared_ptr<SoundFeed> feed;
    /// The same as `feed`, or null.
    std::shared_ptr<SoundClip> clip;
    Pending<std::string> opening;
    Ref<Object> place;
    int voice = 0, plays = 1;
    float volume = 1;
    std::bitset<4> muted;
    bool ready = false, playing = false, speech = false;
};

} // namespace lumora
