#pragma once

#include "engine/scene/Component.h"
#include "streaming/liveview/EncoderSettingsData.h"
#include "streaming/transport/SentChunks.h"

#include <map>
#include <string>

namespace lumora {

class AudioEncoder;
class GameViewEncoder;
class VelaNetworkManager;

/// A headset's side of the live view. It encodes while a station is connected, with the settings of the last station
/// that has asked, and sends the results.
class HeadsetEncoderControl : public Component {
public:
    HeadsetEncoderControl(VelaNetworkManager& manager, GameViewEncoder& encoder, AudioEncoder& audioEncoder)
        : manager(manager), encoder(encoder), audioEncoder(audioEncoder) {}

    /// The present settings.
    const EncoderSettingsData& Settings() const { return settings; }

    void Awake() override;

private:
    void OnReceivedStringData(const std::string& text, const std::string& sender);
    void OnConnectionCountChanged(int count);
    void ApplyEncoderSettings();
    void ApplyAudioSettings();
    Routine RestartEncoder();

    VelaNetworkManager& manager;
    GameViewEncoder& encoder;
    AudioEncoder& audioEncoder;
    SentChunks picture;
    EncoderSettingsData settings = EncoderSettingsData::Load();
    /// The ports of the stations that have sent one, by their addresses.
    std::map<std::string, int> announcedClientPorts;
    RoutineHandle restarting;
};

} // namespace lumora
