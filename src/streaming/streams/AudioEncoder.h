#pragma once

#include "engine/scene/Component.h"
#include "streaming/streams/SoundSender.h"

namespace lumora {

/// Streams the sound of this device except other users' voices, since a guide would hear their own. While it is
/// disabled, or nobody listens, nothing is recorded.
class AudioEncoder : public Component {
public:
    SoundSettings settings;
    bool streamGameSound = true;
    /// On: the sound is heard only at the other end.
    bool muteLocalAudioPlayback = false;
    /// On: uses the rate of this device's sound; otherwise `targetSampleRate`: 8000, 16000, 24000 or 48000 a second.
    bool matchSystemSampleRate = true;
    int targetSampleRate = 24000;
    /// 1 or 2.
    int outputChannels = 1;

    /// Gets the chunks for the stream link.
    Event<const std::string&> onDataByteReadyEvent;
    /// Gets the packets of formats without a header.
    Event<const std::string&, VelaMediaAudioFormat> onRawPacketReadyEvent;

    /// After the mixer has handed out its sound.
    static constexpr int updateOrder = 2100;
    void OnEnable() override;
    void LateUpdate() override;
    void OnDisable() override;

private:
    void Give(const std::string& bytes, VelaMediaAudioFormat format);

    SoundSender sender{ChunkLayout::Sound(), [this](auto& bytes, auto format) { Give(bytes, format); }};
    Subscription tap;
};

} // namespace lumora
