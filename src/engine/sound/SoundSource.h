#pragma once

#include "engine/base/Event.h"
#include "engine/scene/Component.h"
#include "engine/sound/SoundFeed.h"

#include <memory>
#include <string>

namespace lumora {

/// Why something is silent. It stays so while any of them holds.
enum class MuteReason { User, Menu, Overlay, FirstFrame };

/// Plays one sound: into both ears as it is, or from its object's place.
class SoundSource : public Component {
public:
    /// A file or a web address, decoded beside the frame while it plays.
    void Open(std::string address);
    void SetFeed(std::shared_ptr<SoundFeed> feed);

    void Play();
    void Pause();
    /// Back to the start.
    void Stop();
    bool IsPlaying() const;
    /// Seconds from the moment when the mixer reads a sample until it is heard.
    double Latency() const;

    void SetLoop(bool on);
    /// From 0 to 1.
    void SetVolume(float volume);
    float Volume() const;
    void SetMuted(MuteReason reason, bool on);
    bool IsMuted(MuteReason reason) const;
    void SetPositional(bool on);

    Event<> onReady, onFinished;
    Event<const std::string& /*reason*/> onError;
};

} // namespace lumora
