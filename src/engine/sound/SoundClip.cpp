#include "engine/sound/SoundClip.h"

#include "engine/base/Workers.h"
#include "engine/sound/SoundDecoder.h"

#include <cmath>
#include <condition_variable>
#include <deque>
#include <mutex>

namespace lumora {

namespace {

// Places and lengths count samples of both ears together.
constexpr size_t samplesPerSecond = 2 * SoundFeed::sampleRate;
constexpr size_t headLength = 2 * samplesPerSecond, aheadLength = 2 * samplesPerSecond;

size_t SampleAt(double seconds) {
    return 2 * size_t(std::llround(std::clamp(seconds, 0.0, 1e7) * SoundFeed::sampleRate));
}

class ShortSound : public SoundFeed {
public:
    explicit ShortSound(std::vector<float> all) : all(std::move(all)) {}
    Layout GetLayout() const override { return Layout::Stereo; }
    size_t Read(std::span<float> samples) override {
        size_t count = std::min(samples.size(), all.size() - place);
        std::copy_n(all.begin() + place, count, samples.begin());
        place += count;
        return count / 2;
    }

private:
    std::vector<float> all;
    size_t place = 0;
};

} // namespace

/// The state that the mixer, the decoder and the frame share.
struct SoundClip::Samples {
    std::mutex mutex;
    std::condition_variable_any changed;
    /// `head` is the beginning of the sound. `ahead` follows the head, or follows `place` once that has left the head.
    std::vector<float> head;
    std::deque<float> ahead;
    size_t place = 0;
    /// The place from which the decoder must go on instead.
    std::optional<size_t> jump;
    /// `drained`: nothing follows `ahead`. `whole`: the head is the whole sound.
    bool drained = false, whole = false;
    bool finished = false;
    int plays = 1;
    double duration = 0;
    Failure error;

    void MoveTo(size_t target) {
        bool aheadFits = place <= headLength && target <= headLength;
        place = target;
        if (whole || aheadFits) return;
        ahead.clear();
        drained = false;
        jump = std::max(target, headLength);
        changed.notify_all();
    }

    size_t Take(std::span<float> into) {
        size_t count = 0;
        if (place < head.size()) {
            count = std::min(into.size(), head.size() - place);
            std::copy_n(head.begin() + place, count, into.begin());
        } else {
            count = std::min(into.size(), ahead.size());
            std::copy_n(ahead.begin(), count, into.begin());
            ahead.erase(ahead.begin(), ahead.begin() + count);
            if (ahead.size() < aheadLength * 7 / 8) changed.notify_all();
        }
        place += count;
        return count;
    }
};

/// The work of the clip's thread.
class SoundClip::Decoding {
public:
    Decoding(MediaSource source, Samples& shared, std::stop_token stop)
        : source(std::move(source)), shared(shared), stop(std::move(stop)) {}

    /// Returns false when the head is the whole sound.
    bool ReadHead() {
        Open();
        std::vector<float> samples;
        while (!atEnd && samples.size() <= headLength) std::ranges::copy(Next(), std::back_inserter(samples));
        if (samples.empty()) throw Failed(Failure::Kind::Damaged, "it holds no sound");
        auto split = samples.begin() + std::min(samples.size(), headLength);
        std::lock_guard lock(shared.mutex);
        shared.head.assign(samples.begin(), split);
        if (!shared.jump) {
            shared.ahead.assign(split, samples.end());
            shared.drained = atEnd;
        }
        shared.whole = split == samples.end();
        shared.drained |= shared.whole;
        shared.duration = atEnd ? double(samples.size()) / samplesPerSecond : input->Duration();
        return !shared.whole;
    }

    void KeepAhead() {
        auto hasWork = [this] { return shared.jump || (!shared.drained && shared.ahead.size() < aheadLength); };
        std::unique_lock lock(shared.mutex);
        while (shared.changed.wait(lock, stop, hasWork) && !stop.stop_requested()) {
            auto jump = std::exchange(shared.jump, {});
            lock.unlock();
            std::vector<float> samples;
            Failure error;
            try {
                if (jump) JumpTo(*jump);
                samples = Next();
            } catch (const std::exception& failure) {
                error = FailureOf(failure);
                input.reset();
            }
            lock.lock();
            if (shared.jump) continue;
            if (!input && shared.plays == 0 && error.MayPass()) {
                TryAgainLater(lock);
                continue;
            }
            shared.ahead.insert(shared.ahead.end(), samples.begin(), samples.end());
            shared.drained = atEnd || !input;
            if (!input) shared.error = error;
        }
    }

private:
    void Open() {
        input.emplace(source, stop);
        const AVStream* track = input->Choose(MediaInput::Track::Sound);
        if (!track) throw Failed(Failure::Kind::UnknownKind, "it holds no sound");
        decoder.emplace(*input, *track, Layout::Stereo);
        place = 0;
    }

    /// A sound without end outlasts any outage: it is silent meanwhile, and goes on where it has stopped.
    void TryAgainLater(std::unique_lock<std::mutex>& lock) {
        constexpr std::chrono::seconds pause(2);
        bool isSought = shared.changed.wait_for(lock, stop, pause, [this] { return shared.jump.has_value(); });
        if (!isSought) shared.jump = std::max(shared.place, headLength) + shared.ahead.size();
    }

    void JumpTo(size_t target) {
        wantedFrom = target;
        atEnd = false;
        // Time stamps are not exact to the sample, so samples are counted from the start: the rest must follow the head
        // without a click.
        if (input && target > headLength) try {
                input->Seek(double(target) / samplesPerSecond);
                decoder->Reset();
                place.reset();
                return;
            } catch (const std::runtime_error&) {
                // Not every server can send a part of a file: then read it from the start.
            }
        Open();
    }

    std::vector<float> Next() {
        auto packet = input->Read();
        atEnd = !packet;
        auto [samples, start] = decoder->Decode(packet.get());
        if (samples.empty()) return {};
        size_t first = place.value_or(start ? SampleAt(*start) : wantedFrom);
        place = first + samples.size();
        if (first < wantedFrom)
            samples.erase(samples.begin(), samples.begin() + std::min(wantedFrom - first, samples.size()));
        return samples;
    }

    MediaSource source;
    Samples& shared;
    std::stop_token stop;
    std::optional<MediaInput> input;
    std::optional<SoundDecoder> decoder;
    /// The place of the next sample that is decoded; unknown after a seek.
    std::optional<size_t> place;
    size_t wantedFrom = 0;
    bool atEnd = false;
};

SoundClip::SoundClip(MediaSource source, Pending<Failure>::Giver opened)
    : shared(std::make_shared<Samples>()),
      thread([source = source.Prepared(), samples = shared, opened](std::stop_token stop) {
          Decoding decoding(source, *samples, stop);
          Failure error;
          bool goesOn = false;
          try {
              goesOn = decoding.ReadHead();
          } catch (const std::exception& failure) {
              error = FailureOf(failure);
          }
          if (!stop.stop_requested()) PostToMain([opened, error] { opened.Give(error); });
          if (goesOn) decoding.KeepAhead();
      }) {}

size_t SoundClip::Read(std::span<float> samples) {
    std::lock_guard lock(shared->mutex);
    size_t filled = 0;
    while (filled < samples.size() && !shared->head.empty() && !shared->finished) {
        size_t count = shared->Take(samples.subspan(filled));
        filled += count;
        if (count > 0) continue;
        if (!shared->drained) break;
        shared->finished = shared->plays == 1 || shared->error;
        if (shared->plays > 1) shared->plays--;
        shared->MoveTo(0);
    }
    return filled / 2;
}

void SoundClip::SetPlays(int count) {
    std::lock_guard lock(shared->mutex);
    shared->plays = count;
}

void SoundClip::Seek(double seconds) {
    std::lock_guard lock(shared->mutex);
    shared->finished = false;
    shared->MoveTo(SampleAt(shared->duration > 0 ? std::min(seconds, shared->duration) : seconds));
}

double SoundClip::Time() const {
    std::lock_guard lock(shared->mutex);
    return double(shared->place) / samplesPerSecond;
}

double SoundClip::Duration() const {
    std::lock_guard lock(shared->mutex);
    return shared->duration;
}

bool SoundClip::Finished() const {
    std::lock_guard lock(shared->mutex);
    return shared->finished;
}

Failure SoundClip::TakeError() {
    std::lock_guard lock(shared->mutex);
    return std::exchange(shared->error, {});
}

std::shared_ptr<SoundFeed> SoundClip::Copy() const {
    std::lock_guard lock(shared->mutex);
    return shared->whole ? std::make_shared<ShortSound>(shared->head) : nullptr;
}

} // namespace lumora
