/*
 * Watches one value per component: the rotation of an object, the frame rate or the loudness of
 * the mix. The first two compare or count in Update and report only on a change or after an
 * interval. The meter is a routine that steps through its volumes and collects samples from the
 * mixer while it waits.
 */
#include "services/diagnostics/SmallProbes.h"

#include "engine/base/Clock.h"
#include "engine/base/Log.h"
#include "engine/scene/Input.h"
#include "engine/sound/SoundMixer.h"
#include "engine/sound/SoundSource.h"
#include "ui/look/Look.h"

#include <cmath>

namespace lumora {

void RotationLogger::Update() {
    constexpr float same = 0.999999f;
    glm::quat rotation = GetObject().Rotation();
    // The dot product is the cosine of half the angle between the rotations, so this limit is
    // about 0.16 degrees. The sign is dropped because q and -q are the same rotation. Since
    // lastRotation changes only with a log entry, a slow turn adds up until it is reported.
    if (std::abs(glm::dot(lastRotation, rotation)) > same) return;
    Log::Error("[RotationLogger] {} rotation has changed! New rotation: {}", GetObject().Name(),
               VectorText(EulerAngles(rotation)));
    lastRotation = rotation;
}

void TextFPSCounter::Update() {
    constexpr double updateInterval = 0.5;
    if (Input::Down(Key::F)) show = !show;
    framesCount++;
    framesTime += Time::UnscaledDelta();
    // The rate is an average: 31 frames in 0.51 s give 60.78. A press of F also shows only when
    // the interval ends.
    if (framesTime <= updateInterval) return;
    double rate = framesCount / framesTime;
    text->Show(show ? fmt::format("{:.2f} FPS", rate) : "", rate > 55   ? Look::leaf
                                                            : rate > 30 ? Look::sun
                                                                        : Look::clay);
    framesCount = 0;
    framesTime = 0;
}

Routine AudioLevelMeter::Measure() {
    constexpr double silence = -100;
    // Another component may load the sound; by the next frame it has begun to.
    co_await NextFrame();
    Ref<SoundSource> audioSource = Get<SoundSource>();
    co_await Until([&] { return !audioSource || !audioSource->IsOpen() || audioSource->IsReady(); });
    if (!audioSource || !audioSource->IsOpen()) {
        Log::Error("[AudioLevelMeter] No sound source or clip assigned to {}", GetObject().Name());
        co_return;
    }
    double sumSquares = 0;
    size_t sampleCount = 0;
    // The handler writes to locals of this routine, so it is declared after them and destroyed
    // before them. Samples alternate between left and right; only the left ones are summed, hence
    // half the size is counted.
    Subscription hearing = SoundMixer::onMixed.Add([&](std::span<const float> samples) {
        for (size_t left = 0; left < samples.size(); left += 2) sumSquares += samples[left] * samples[left];
        sampleCount += samples.size() / 2;
    });
    Log::Info("[AudioLevelMeter] Starting volume level measurement...");
    for (float volume : std::vector(volumes)) {
        audioSource->SetVolume(volume);
        audioSource->Stop();
        audioSource->Play();
        co_await Frames(2); // until nothing is heard that was mixed before
        sumSquares = 0;
        sampleCount = 0;
        co_await Seconds(measureDuration);
        // An RMS of 0.1 gives -20 dB. Zero has no logarithm and is logged as `silence`.
        double rms = sampleCount > 0 ? std::sqrt(sumSquares / double(sampleCount)) : 0;
        Log::Info("[AudioLevelMeter] Volume={:.2f}  RMS={:.6f}  dB={:.2f} dBFS  (samples={})", volume, rms,
                  rms > 0 ? 20 * std::log10(rms) : silence, sampleCount);
    }
    audioSource->Stop();
    Log::Info("[AudioLevelMeter] === Measurement complete ===");
}

} // namespace lumora
