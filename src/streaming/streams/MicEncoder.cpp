/*
 * Reads a microphone each frame and sends its sound as chunks through a SoundSender. LateUpdate
 * opens both when the stream is first wanted and closes them through OnDisable when it no longer
 * is.
 */
#include "streaming/streams/MicEncoder.h"

#include "streaming/codecs/VelaMediaCore.h"
#include "streaming/transport/OverLink.h"

namespace lumora {

SoundSettings MicEncoder::Plain() {
    SoundSettings settings;
    settings.outputFormat = VelaMediaAudioFormat::VelaPCM16;
    settings.gZipMode = VelaZipProcessMode::None;
    return settings;
}

void MicEncoder::Open() {
    ChunkLayout layout = ChunkLayout::Sound();
    layout.label = uint16_t(label);
    sender.emplace(layout, [this](const std::string& chunk, VelaMediaAudioFormat format) {
        // The event carries no format, so packets without a header are dropped here.
        if (HasHeader(format)) onDataByteReadyEvent(chunk);
    });
    microphone = std::make_unique<SystemMicrophone>(targetDeviceName);
    if (!microphone->Open()) microphone.reset();
}

void MicEncoder::Start() { overLink = SendOverLink(onDataByteReadyEvent, *this); }

void MicEncoder::LateUpdate() {
    if (!IsWanted(overLink)) return OnDisable();
    // The flag is set even if opening fails, so the device is not tried again each frame, but only
    // after OnDisable has cleared it.
    if (!std::exchange(listens, true)) Open();
    if (!microphone) return;
    sender->Put(microphone->Read(), {SoundFeed::sampleRate, 1});
    sender->Update(stream, {VelaMediaCore::GetClosestVelaMediaAudioSampleRate(outputSampleRate), 1});
}

void MicEncoder::OnDisable() {
    listens = false;
    microphone.reset();
    sender.reset();
}

} // namespace lumora
