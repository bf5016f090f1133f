#include "engine/video/VideoPlayer.h"

#include "engine/base/Clock.h"
#include "engine/scene/Object.h"
#include "engine/video/FilmStream.h"
#include "engine/video/FilmTexture.h"

namespace lumora {

/// In seconds: films that stand still for a shorter time are not said to wait.
static constexpr double noticedStandstill = 0.5;

struct VideoPlayer::Film {
    ~Film() { stream->Close(); }
    double LapStart() const { return lap == 0 ? 0 : lap * status.lapLength; }
    double LapEnd() const { return LapStart() + status.lapLength; }

    Source source;
    std::shared_ptr<FilmStream> stream = std::make_shared<FilmStream>();
    /// The stream's state at the start of this frame.
    FilmStream::Status status;
    FilmTexture::Shape shape;
    std::optional<FilmTexture> picture;
    /// In seconds, which count on from lap to lap.
    double clock = 0, shownTime = 0, fillingTime = 0;
    int lap = 0;
    bool fromWeb = false, playing = false, started = false, finished = false, waitsForFrame = true, exactSeek = true;
    /// Where the mixer stood when it last moved, and for how long it has been resting.
    double soundPosition = 0, soundResting = 0;
    /// Where the clock stood in the frame before, and for how many seconds it has stood still, less those in which it
    /// has run since.
    double clockBefore = 0, standstill = 0;
};

void VideoPlayer::Open(Source source, bool autoPlay) {
    Close();
    film = std::make_shared<Film>();
    film->shape.packing = alphaPacking;
    film->fromWeb = source.address.OnWeb();
    film->playing = autoPlay;
    film->stream->SetLoop(loop);
    film->stream->Start(source.Prepared(), soundLayout, soundAlone);
    film->source = std::move(source);
}

void VideoPlayer::Close() {
    if (!film) return;
    if (film->status.sound) Sound().SetFeed(nullptr);
    film->stream->Close();
    film.reset();
}

void VideoPlayer::Play() {
    // Until their end has been read, files state their length only roughly.
    constexpr double nearEnd = 0.1;
    if (!film) return;
    // A broadcast that has ended can't go back, but the next one may have begun.
    if (film->finished && film->status.live) return Open(film->source, true);
    bool stoodAtEnd = !film->playing && IsReady() && std::abs(film->clock - film->LapStart() - Duration()) < nearEnd;
    if (film->finished || stoodAtEnd) Seek(0);
    film->playing = true;
    FitSound();
}

void VideoPlayer::Pause() {
    if (!film || !film->playing) return;
    film->playing = film->started = false;
    FitSound();
    onPaused();
}

void VideoPlayer::Stop() {
    if (film && film->clock != 0) Seek(0);
    Pause();
}

void VideoPlayer::Seek(double seconds, bool exact) {
    if (!film || film->status.live || !std::isfinite(seconds)) return;
    film->clock = std::clamp(seconds, 0.0, IsReady() ? std::min(Duration(), film->status.lapLength) : 1e9);
    film->lap = 0;
    film->finished = false;
    film->waitsForFrame = true;
    film->fillingTime = 0;
    film->exactSeek = exact;
    film->status.drained = false;
    film->stream->Seek(film->clock, exact);
    // Setting the feed again drops the sound that the mixer still holds from the old place.
    if (film->status.sound) Sound().SetFeed(film->status.sound);
    FitSound();
}

void VideoPlayer::SetLoop(bool on) {
    loop = on;
    if (film) film->stream->SetLoop(on);
}

void VideoPlayer::SetRate(float newRate) {
    rate = std::isfinite(newRate) ? std::clamp(newRate, 0.0f, 8.0f) : 1;
    FitSound();
}

bool VideoPlayer::IsReady() const { return film && film->status.ready; }
bool VideoPlayer::HasPicture() const { return !IsReady() || film->status.hasPicture; }
bool VideoPlayer::IsPlaying() const { return film && film->playing; }
bool VideoPlayer::IsWaiting() const { return film && film->picture && film->standstill > noticedStandstill; }
bool VideoPlayer::Runs() const { return IsPlaying() && rate > 0 && !film->waitsForFrame && ActiveAndEnabled(); }
SoundSource& VideoPlayer::Sound() { return GetObject().GetOrAdd<SoundSource>(); }

double VideoPlayer::CurrentTime() const {
    if (!IsReady()) return 0;
    return film->finished ? Duration() : std::min(film->clock - film->LapStart(), Duration());
}

double VideoPlayer::Duration() const {
    if (!IsReady()) return 0;
    return std::isinf(film->status.lapLength) ? film->status.duration : film->status.lapLength;
}

bool VideoPlayer::HasSlowLine() const {
    constexpr double soon = 2;
    return film && film->fromWeb && (film->fillingTime > soon || !IsFilled());
}

std::vector<std::pair<double, double>> VideoPlayer::Buffered() const {
    if (!IsReady()) return {};
    return {{0, std::max(film->status.readUntil - film->LapStart(), CurrentTime())}};
}

std::optional<double> VideoPlayer::ShownTime() const {
    if (!film || film->waitsForFrame) return {};
    return std::fmod(film->shownTime + 1e-9, film->status.lapLength);
}

glm::ivec2 VideoPlayer::FrameSize() const {
    if (!IsReady()) return {0, 0};
    return film->picture ? film->picture->Size() : film->shape.Seen(film->status.size);
}

const TexturePtr& VideoPlayer::GetTexture() const {
    static const TexturePtr none;
    return film && film->picture ? film->picture->Colours() : none;
}

void VideoPlayer::GivePlanes(Material& material) const {
    if (film && film->picture) film->picture->GivePlanes(material);
}

void VideoPlayer::Update() {
    // A listener may close this film, or open another.
    std::shared_ptr<Film> same = film;
    if (film) NoteStandstill();
    if (film && !IsFilled()) film->fillingTime += Time::UnscaledDelta();
    if (!film || !TakeNews() || film != same) return;
    if (film->waitsForFrame && (!ShowFirstFrame() || film != same || film->waitsForFrame)) return;

    if (Runs() && film->started) MoveClock();
    while (loop && film->clock >= film->LapEnd()) film->lap++;
    bool ends = film->playing && film->clock >= film->LapEnd();
    // The next lap's first frame may be waiting already.
    constexpr double beforeTheEnd = 0.002;
    if (auto frame = film->stream->TakeDue(std::min(film->clock, film->LapEnd() - beforeTheEnd))) {
        film->picture->Show(*frame);
        film->shownTime = frame->time;
    }
    FitSound();
    if (film->playing && !std::exchange(film->started, true))
        onStarted();
    else if (ends)
        Finish();
}

/// Whether some seconds of the film lie ready, or its end does.
bool VideoPlayer::IsFilled() const {
    constexpr double seconds = 4;
    return IsReady() && film->status.readUntil > std::min(film->clock + seconds, film->LapStart() + Duration() - 1);
}

/// Takes over the stream's state; false while the film is not ready.
bool VideoPlayer::TakeNews() {
    bool wasReady = IsReady();
    film->status = film->stream->GetStatus();
    if (film->status.error) {
        Fail(Failure(film->status.error));
        return false;
    }
    if (wasReady || !IsReady()) return wasReady;
    film->shape.pixelShape = film->status.pixelShape;
    film->shape.quarterTurns = film->status.quarterTurns;
    film->clock = film->status.live ? 0 : std::min(film->clock, Duration());
    if (film->status.sound) Sound().SetFeed(film->status.sound);
    onReady();
    return true;
}

/// Shows the first frame after Open or Seek; false while it has not come.
bool VideoPlayer::ShowFirstFrame() {
    if (!HasPicture()) {
        film->waitsForFrame = false;
        film->status.sound->SkipTo(film->clock);
        return true;
    }
    std::optional<FilmFrame> frame = film->stream->TakeFirst();
    if (!frame) {
        // A seek may go behind the last frame that can be found: then the present picture stays.
        film->waitsForFrame = !film->picture || !film->status.drained;
        return !film->waitsForFrame;
    }
    bool first = !film->picture;
    try {
        if (first) film->picture.emplace(*frame, film->shape);
    } catch (const std::runtime_error& error) {
        Fail(FailureOf(error));
        return false;
    }
    film->picture->Show(*frame);
    film->shownTime = frame->time;
    film->waitsForFrame = false;
    if (!film->exactSeek) film->clock = std::max(frame->time, 0.0);
    if (film->status.sound) film->status.sound->SkipTo(film->clock);
    if (first) onFirstFrame();
    return true;
}

/// The pictures follow what is heard; without sound they follow the frames' time.
void VideoPlayer::MoveClock() {
    // The mixer reads in blocks, so small differences are evened out slowly. A mixer that reads nothing is not waited
    // for.
    constexpr double smallDifference = 0.025, evenedOut = 0.1, longestRest = 0.5;
    double step = Time::UnscaledDelta() * rate;
    FilmSound* sound = film->status.sound.get();
    bool follows = false;
    if (sound) {
        double position = sound->Position();
        bool moved = std::exchange(film->soundPosition, position) != position;
        film->soundResting = moved ? 0 : film->soundResting + step;
        follows = !sound->IsDry() && film->soundResting < longestRest;
        double behind = position - Sound().Latency() * rate - (film->clock + step);
        if (follows) step += std::abs(behind) > smallDifference ? behind : behind * evenedOut;
    }
    double farthest = loop ? film->status.horizon : std::min(film->status.horizon, film->LapEnd());
    film->clock = std::max(film->clock, std::min(film->clock + step, farthest));
    if (sound && !follows) {
        sound->SkipTo(film->clock);
        film->soundPosition = sound->Position();
    }
}

/// On a slow line the film comes in pieces so small that it is still for most of the time.
void VideoPlayer::NoteStandstill() {
    constexpr double most = 2 * noticedStandstill;
    double step = Time::UnscaledDelta();
    if (step == 0) return;
    double moved = film->clock - std::exchange(film->clockBefore, film->clock);
    bool still = moved < step * rate / 2;
    film->standstill = IsPlaying() && rate > 0 ? std::clamp(film->standstill + (still ? step : -step), 0.0, most) : 0;
}

void VideoPlayer::FitSound() {
    if (!film || !film->status.sound || IsDestroyed() || GetObject().IsDestroyed()) return;
    // The clock may run a little beyond the horizon, which moves only when frames come.
    constexpr double leeway = 0.1;
    double until = std::min(film->status.horizon + leeway, loop ? 1e9 : film->LapEnd());
    film->status.sound->Allow(rate, Runs() ? until : 0);
    if (Runs() != Sound().IsPlaying()) Runs() ? Sound().Play() : Sound().Pause();
}

void VideoPlayer::Finish() {
    film->playing = film->started = false;
    film->finished = true;
    FitSound();
    onFinished();
}

void VideoPlayer::Fail(const Failure& reason) {
    Close();
    onError(reason);
}

} // namespace lumora
