#pragma once

#include "engine/peers/Microphone.h"
#include "streaming/streams/SoundSender.h"

namespace lumora {

/// Streams a microphone: an AudioDecoder plays it.
class MicEncoder : public Component, public SettingsClass {
public:
    using SettingsClass::SettingsClass;

    SETTING(std::string, targetDeviceName, "", "the microphone; empty, or not there: the system's own choice");
    SETTING(int, outputSampleRate, 16000, "8000, 16000, 24000 or 48000 a second");
    SETTING(int, label, ChunkLayout::Sound().label,
            "of the stream; another one where this device's sound is streamed too");
    SETTING(SoundSettings, stream, Plain(), "how it is encoded");

    /// Gets the chunks. Without a listener, they are sent over the stream link.
    Event<const std::string&> onDataByteReadyEvent;

    void Start() override;
    void LateUpdate() override;
    void OnDisable() override;

private:
    static SoundSettings Plain();
    void Open();

    bool overLink = false, listens = false;
    std::unique_ptr<Microphone> microphone;
    std::optional<SoundSender> sender;
};

} // namespace lumora
