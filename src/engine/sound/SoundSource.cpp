/*
 * Keeps one voice in the SoundMixer in step with what is asked of the source. A change of volume,
 * muting, place or speech goes through TellMixer, which hands over the whole state once the source
 * is playing, ready and enabled, in whatever order these come about. LeaveMixer gives the voice
 * up, and LateUpdate follows the place and looks for the clip's error or end.
 */
#include "engine/sound/SoundSource.h"

#include "engine/graphics/Camera.h"
#include "engine/sound/SoundClip.h"
#include "engine/sound/SoundMixer.h"

namespace lumora {

void SoundSource::Open(Address address) {
    SetFeed(nullptr);
    auto [answer, giver] = Pending<Failure>::Create();
    opening = std::move(answer);
    // `ready` is still false here, so IsOpen already holds while TellMixer waits for the answer.
    feed = clip = std::make_shared<SoundClip>(MediaSource{std::move(address)}, giver);
    clip->SetPlays(plays);
    opening.Then([self = Ref(this)](const Failure& error) {
        if (!self) return;
        if (error) return self->Fail(error);
        self->ready = true;
        self->TellMixer();
        self->onReady();
    });
}

void SoundSource::SetFeed(std::shared_ptr<SoundFeed> newFeed) {
    // The new feed gets a voice of its own, while the mixer leads the old one to silence.
    // `playing` is left alone, so a playing source goes on with the new feed.
    LeaveMixer();
    opening = {};
    clip = nullptr;
    feed = std::move(newFeed);
    ready = feed != nullptr;
    TellMixer();
}

void SoundSource::Fail(const Failure& reason) {
    playing = false;
    SetFeed(nullptr);
    onError(reason);
}

void SoundSource::Play() {
    playing = true;
    TellMixer();
}

void SoundSource::PlayOneShot() {
    if (auto copy = clip ? clip->Copy() : nullptr) {
        // The number of this new voice is not kept, so Pause, Stop and SetVolume do not reach it.
        SoundMixer::Get().Set(0, {.feed = std::move(copy), .volume = muted.any() ? 0 : volume, .once = true});
    } else if (ready) {
        Stop();
        Play();
    }
}

void SoundSource::Pause() {
    playing = false;
    LeaveMixer();
}

void SoundSource::Stop() {
    Pause();
    Seek(0);
    SetPlays(plays);
}

double SoundSource::Latency() const { return SoundMixer::Instance() ? SoundMixer::The().Latency() : 0; }

void SoundSource::Seek(double seconds) {
    if (clip) clip->Seek(seconds);
}

double SoundSource::CurrentTime() const { return clip ? clip->Time() : 0; }
double SoundSource::Duration() const { return clip ? clip->Duration() : 0; }

void SoundSource::SetPlays(int count) {
    plays = std::max(count, 0);
    if (clip) clip->SetPlays(plays);
}

void SoundSource::SetVolume(float newVolume) {
    // NaN fails the comparison too, and becomes 0.
    newVolume = newVolume > 0 ? std::min(newVolume, 1.0f) : 0;
    if (std::exchange(volume, newVolume) != newVolume) TellMixer();
}

void SoundSource::SetMuted(MuteReason reason, bool on) {
    if (IsMuted(reason) == on) return;
    muted[size_t(reason)] = on;
    TellMixer();
}

void SoundSource::SetPlace(Object* from) {
    place = from;
    TellMixer();
}

void SoundSource::SetSpeech(bool on) {
    speech = on;
    TellMixer();
}

void SoundSource::LateUpdate() {
    if (!voice) return;
    if (place) TellMixer();
    if (!clip) return;
    if (Failure error = clip->TakeError()) return Fail(error);
    if (!clip->Finished()) return;
    // Stopping comes first, so that a listener of onFinished can call Play again.
    Stop();
    onFinished();
}

void SoundSource::TellMixer() {
    if (!playing || !ready || !ActiveAndEnabled()) return;
    // At volume 0 the feed is still read, so a muted sound keeps time.
    SoundMixer::Voice wanted{.feed = feed, .volume = muted.any() ? 0 : volume, .speech = speech};
    if (const Camera* camera = place ? Camera::Main() : nullptr)
        wanted.direction = Normalised(place->Position() - camera->GetObject().Position());
    voice = SoundMixer::Get().Set(voice, std::move(wanted));
}

void SoundSource::LeaveMixer() {
    if (int number = std::exchange(voice, 0); number && SoundMixer::Instance()) SoundMixer::The().Remove(number);
}

} // namespace lumora
