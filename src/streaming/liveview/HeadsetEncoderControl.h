#pragma once

#include "engine/scene/Component.h"
#include "streaming/liveview/EncoderSettingsData.h"

#include <map>
#include <string>

namespace lumora {

class AudioEncoder;
class GameViewEncoder;
class VelaNetworkManager;

/// A headset's side of the live view: it encodes while a station is connected, in the way that the last one to ask
/// wants it, and sends what comes out.
class HeadsetEncoderControl : public Component {
public:
    HeadsetEncoderControl(VelaNetworkManager& manager, GameViewEncoder& encoder, AudioEncoder& audioEncoder)
        : manager(manager), encoder(encoder), audioEncoder(audioEncoder) {}

    /// What is in force.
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
    EncoderSettingsData settings = EncoderSettingsData::Load();
    /// Where the stations listen that have told it, by their addresses.
    std::map<std::string, int> announcedClientPorts;
    RoutineHandle restarting;
};

} // namespace lumora
