#pragma once

#include "engine/base/Event.h"
#include "engine/graphics/Material.h"
#include "engine/scene/Component.h"
#include "engine/sound/MediaSource.h"
#include "engine/sound/SoundSource.h"

#include <optional>
#include <string>
#include <utility>
#include <vector>

namespace lumora {

/// Plays a film into a texture: for skins, overlays, the panorama, thumbnails and the splash alike. No call waits.
class VideoPlayer : public Component {
public:
    using Source = MediaSource;
    enum class Failure { Load, Decode };

    /// Where a film carries its opacity as a grey picture beside or below its colours.
    enum class AlphaPacking { None, LeftRight, TopBottom };

    void Update() override;
    /// A hidden film stands still, and goes on when it is shown.
    void OnEnable() override { FitSound(); }
    void OnDisable() override { FitSound(); }
    void OnDestroy() override { film.reset(); }

    // For the films that are opened from now on.
    AlphaPacking alphaPacking = AlphaPacking::None;
    SoundFeed::Layout soundLayout = SoundFeed::Layout::Stereo;

    /// Ends the film before. Its first frame comes also when it does not play.
    void Open(Source source, bool autoPlay);
    void Close();

    /// After its end it starts anew.
    void Play();
    void Pause();
    /// Back to the start, paused.
    void Stop();
    /// Not exact: to the nearest picture that stands by itself, which is quicker.
    void Seek(double seconds, bool exact = true);
    void SetLoop(bool on);
    bool Loops() const { return loop; }
    /// 0 holds it without pausing it.
    void SetRate(float rate);

    /// From Open until Close or an error.
    bool IsOpen() const { return film != nullptr; }
    bool IsReady() const;
    bool IsPlaying() const;
    /// Seconds. A live stream lasts without end.
    double CurrentTime() const;
    double Duration() const;
    /// From and to which second it is at hand; beyond its end where the next lap has been read.
    std::vector<std::pair<double, double>> Buffered() const;
    /// The time of the frame that is shown; none while the first one after Open or Seek is on its way.
    std::optional<double> ShownTime() const;
    /// As it is seen: upright, in square pixels, without packed opacity.
    glm::ivec2 FrameSize() const;
    /// Null before the first frame; from then on the same one for the whole film.
    const TexturePtr& GetTexture() const;
    /// For a shader that makes the colours itself, as "panorama-film" does: no texture is drawn then. After the first
    /// frame, and once for a film.
    void GivePlanes(Material& material) const;
    /// On the same object: its volume, and the reasons for which it is silent.
    SoundSource& Sound();

    Event<> onReady, onFirstFrame, onStarted, onPaused, onFinished;
    Event<Failure, const std::string& /*reason*/> onError;

private:
    /// What belongs to one film.
    struct Film;
    bool TakeNews();
    bool ShowFirstFrame();
    void MoveClock();
    void Finish();
    void Fail(Failure failure, const std::string& reason);
    void FitSound();
    bool Runs() const;

    std::shared_ptr<Film> film;
    float rate = 1;
    bool loop = false;
};

} // namespace lumora
