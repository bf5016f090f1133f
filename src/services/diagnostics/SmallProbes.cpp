#include "services/diagnostics/SmallProbes.h"

#include "engine/base/Clock.h"
#include "engine/base/Log.h"
#include "engine/scene/Input.h"
#include "engine/sound/SoundMixer.h"
#include "ui/look/Look.h"

#include <cmath>

namespace lumora {

void RotationLogger::Update() {
    constexpr float same = 0.999999f;
    glm::quat rotation = GetObject().Rotation();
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
    if (framesTime <= updateInterval) return;
    double rate = framesCount / framesTime;
    text->Show(show ? fmt::format("{:.2f} FPS", rate) : "", rate > 55   ? Look::leaf
                                                            : rate > 30 ? Look::sun
                                                                        : Look::clay);
    framesCount = 0;
    framesTime = 0;
}

void AudioLevelMeter::Start() {
    audioSource = Get<SoundSource>();
    if (!audioSource || !audioSource->IsOpen())
        return Log::Error("[AudioLevelMeter] No sound source or clip assigned to {}", GetObject().Name());
    SoundMixer::onMixed.Add(*this, [this](std::span<const float> samples) {
        for (size_t left = 0; left < samples.size(); left += 2) sumSquares += samples[left] * samples[left];
        sampleCount += long(samples.size() / 2);
    });
    StartRoutine(Measure());
}

Routine AudioLevelMeter::Measure() {
    constexpr double silence = -100;
    Log::Info("[AudioLevelMeter] Starting volume level measurement...");
    for (float volume : std::vector(volumes)) {
        audioSource->SetVolume(volume);
        audioSource->Stop();
        audioSource->Play();
        sumSquares = 0;
        sampleCount = 0;
        co_await Seconds(measureDuration);
        double rms = sampleCount > 0 ? std::sqrt(sumSquares / double(sampleCount)) : 0;
        Log::Info("[AudioLevelMeter] Volume={:.2f}  RMS={:.6f}  dB={:.2f} dBFS  (samples={})", volume, rms,
                  rms > 0 ? 20 * std::log10(rms) : silence, sampleCount);
    }
    audioSource->Stop();
    Log::Info("[AudioLevelMeter] === Measurement complete ===");
    SetEnabled(false);
}

} // namespace lumora
