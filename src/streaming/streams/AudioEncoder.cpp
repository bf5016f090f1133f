/*
 * Taps the mixer's background sound and feeds it to a SoundSender, whose output Give passes to one
 * of two events, depending on whether the format has a header. LateUpdate drives the sender only
 * while one of those events has a listener.
 */
#include "streaming/streams/AudioEncoder.h"

#include "engine/sound/SoundMixer.h"
#include "streaming/codecs/VelaMediaCore.h"

namespace lumora {

void AudioEncoder::OnEnable() {
    SoundMixer::Get();
    tap = SoundMixer::onBackgroundMixed.Add([this](std::span<const float> mix) {
        if (streamGameSound) sender.Put(mix, {SoundFeed::sampleRate, 2});
    });
}

void AudioEncoder::LateUpdate() {
    // Set ahead of the listener check, so a change to either switch reaches the mixer even while
    // nobody listens.
    SoundMixer::Get().heardElsewhere = muteLocalAudioPlayback && streamGameSound;
    if (!onDataByteReadyEvent.HasListeners() && !onRawPacketReadyEvent.HasListeners()) return;
    int rate = matchSystemSampleRate ? SoundFeed::sampleRate : targetSampleRate;
    sender.Update(settings,
                  {VelaMediaCore::GetClosestVelaMediaAudioSampleRate(rate), std::clamp(outputChannels, 1, 2)});
}

void AudioEncoder::Give(const std::string& bytes, VelaMediaAudioFormat format) {
    if (HasHeader(format))
        onDataByteReadyEvent(bytes);
    else
        onRawPacketReadyEvent(bytes, format);
}

void AudioEncoder::OnDisable() {
    tap.End();
    sender.Stop();
    // LateUpdate no longer renews the flag once disabled, so a set one would stay set.
    if (SoundMixer* mixer = SoundMixer::Instance()) mixer->heardElsewhere = false;
}

} // namespace lumora
