#pragma once

#include "engine/base/Event.h"
#include "engine/graphics/Texture.h"
#include "engine/scene/Component.h"
#include "engine/sound/SoundSource.h"

#include <string>
#include <utility>
#include <vector>

namespace lumora {

/// Plays a film into a texture: for skins, overlays, the panorama, thumbnails and the splash alike. No call waits.
class VideoPlayer : public Component {
public:
    struct Source {
        /// Without user and password: those travel in a header.
        std::string address;
        std::vector<std::pair<std::string, std::string>> headers;
    };
    enum class Failure { Load, Decode };

    /// Ends the film before. Its first frame comes also when it does not play.
    void Open(Source source, bool autoPlay);
    void Close();

    void Play();
    void Pause();
    /// Back to the start, paused.
    void Stop();
    /// Not exact: to the nearest picture that stands by itself, which is quicker.
    void Seek(double seconds, bool exact = true);
    void SetLoop(bool on);
    /// 0 holds it without pausing it.
    void SetRate(float rate);

    bool IsReady() const;
    bool IsPlaying() const;
    /// Seconds. A live stream lasts without end.
    double CurrentTime() const;
    double Duration() const;
    /// From and to which second it is at hand.
    std::vector<std::pair<double, double>> Buffered() const;
    glm::ivec2 FrameSize() const;
    /// Null before the first frame; from then on the same one for the whole film.
    const TexturePtr& GetTexture() const;
    /// On the same object: its volume, and the reasons for which it is silent.
    SoundSource& Sound();

    Event<> onReady, onFirstFrame, onStarted, onPaused, onFinished;
    Event<Failure, const std::string& /*reason*/> onError;
};

} // namespace lumora
