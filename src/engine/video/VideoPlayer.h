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

    /// Where a film carries its opacity as a grey picture beside or below its colours.
    enum class AlphaPacking { None, LeftRight, TopBottom };

    void Update() override;
    /// A hidden film stands still, and goes on when it is shown.
    void OnEnable() override { FitSound(); }
    void OnDisable() override { FitSound(); }
    void OnDestroy() override { film.reset(); }

    // These settings affect films that are opened later.
    AlphaPacking alphaPacking = AlphaPacking::None;
    SoundFeed::Layout soundLayout = SoundFeed::Layout::Stereo;
    /// On: a film that has only sound is heard, without onFirstFrame. Off: it is damaged.
    bool soundAlone = false;

    /// Closes the film before. The first frame comes even when the film does not play.
    void Open(Source source, bool autoPlay);
    void Close();

    /// Plays the film; from its start when it has ended. A broadcast that has ended is opened anew.
    void Play();
    void Pause();
    /// Pauses and goes back to the start.
    void Stop();
    /// With `exact` off, the film goes to the nearest key frame, which is quicker.
    void Seek(double seconds, bool exact = true);
    void SetLoop(bool on);
    bool Loops() const { return loop; }
    /// A rate of 0 holds the film without pausing it.
    void SetRate(float rate);

    /// True from Open until Close or an error.
    bool IsOpen() const { return film != nullptr; }
    bool IsReady() const;
    /// False for a film that has only sound.
    bool HasPicture() const;
    bool IsPlaying() const;
    /// Whether the film was seen already and plays, but stands still for lack of its next part.
    bool IsWaiting() const;
    /// In seconds. The duration of a live stream is infinite.
    double CurrentTime() const;
    double Duration() const;
    /// The film comes from the web, and hardly faster than it is played: so a Seek takes long.
    bool HasSlowLine() const;
    /// The seconds that are ready to be played. They go beyond the film's end where the next lap has been read.
    std::vector<std::pair<double, double>> Buffered() const;
    /// The time of the frame that is shown; none while the first one after Open or Seek is on its way.
    std::optional<double> ShownTime() const;
    /// The size at which the film is shown: upright, in square pixels, without packed opacity.
    glm::ivec2 FrameSize() const;
    /// Null before the first frame. From then on, the same texture for the whole film.
    const TexturePtr& GetTexture() const;
    /// Gives the stored planes to a shader that makes the colours itself, as "panorama-film" does; then no texture is
    /// drawn. Call it after the first frame, once for a film.
    void GivePlanes(Material& material) const;
    /// The sound source on the same object: for the volume, and the reasons to be silent.
    SoundSource& Sound();

    Event<> onReady, onFirstFrame, onStarted, onPaused, onFinished;
    Event<const Failure&> onError;

private:
    /// The state of a single film.
    struct Film;
    bool TakeNews();
    bool ShowFirstFrame();
    void MoveClock();
    bool IsFilled() const;
    void NoteStandstill();
    void Finish();
    void Fail(const Failure& reason);
    void FitSound();
    bool Runs() const;

    std::shared_ptr<Film> film;
    float rate = 1;
    bool loop = false;
};

} // namespace lumora
