#pragma once

#include "engine/scene/Component.h"
#include "streaming/streams/SoundSender.h"

namespace lumora {

/// Streams what the user of this device hears, but for what others say: a guide would hear himself. While it is
/// disabled, or nobody listens, nothing is taken.
class AudioEncoder : public Component {
public:
    SoundSettings settings;
    bool streamGameSound = true;
    /// It is heard at the other end only.
    bool muteLocalAudioPlayback = false;
    /// As fine as this device plays it; otherwise `targetSampleRate`: 8000, 16000, 24000 or 48000 a second.
    bool matchSystemSampleRate = true;
    int targetSampleRate = 24000;
    /// 1 or 2.
    int outputChannels = 1;

    /// The chunks, for the stream link.
    Event<const std::string&> onDataByteReadyEvent;
    /// Packets of the formats without a header.
    Event<const std::string&, VelaMediaAudioFormat> onRawPacketReadyEvent;

    /// After the mix was handed out.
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
