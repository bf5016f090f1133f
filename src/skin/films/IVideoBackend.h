#pragma once

#include "engine/base/Event.h"
#include "engine/base/Maths.h"
#include "engine/net/Address.h"
#include "scripts/ScriptTarget.h"

#include <string>

namespace lumora {

enum class VideoBackendEvent { Opened, Playing, Paused, Ended, Closed, Failed };

/// Plays the film of a skin's element, and draws it there. Times are in seconds.
class IVideoBackend {
public:
    virtual ~IVideoBackend() = default;

    virtual void Open(const Address& address, bool autoStart) = 0;
    virtual void Close() = 0;
    /// True while opening, and when open: in both states the film takes commands.
    virtual bool IsOpen() const = 0;
    virtual bool IsReady() const = 0;
    /// False before the first frame, and for a film that has only sound.
    virtual bool HasPicture() const { return IsReady(); }
    /// The size within the element's border.
    virtual void OnUpdateSize(glm::vec2 size) = 0;

    virtual void Play() = 0;
    virtual void Pause() = 0;
    virtual void Stop() = 0;
    virtual void Seek(double seconds, bool exact) = 0;
    /// Holds the film without pausing it.
    virtual void Freeze(bool on) = 0;
    /// The duration of a live stream is infinite.
    virtual MediaTime Time() const = 0;
    virtual double BufferedUntil() const = 0;

    virtual void SetMuted(bool on) = 0;
    virtual bool IsMuted() const = 0;
    virtual void SetVolume(float volume) = 0;
    /// On: the film is silent, whatever `SetMuted` says.
    virtual void Silence(bool on) = 0;

    Event<VideoBackendEvent> onEvent;
};

} // namespace lumora
