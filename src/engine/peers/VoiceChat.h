#pragma once

#include "engine/base/ByteReader.h"
#include "engine/base/Event.h"
#include "engine/peers/Microphone.h"
#include "engine/scene/Component.h"
#include "engine/sound/OpusCodec.h"

#include <functional>
#include <map>
#include <memory>
#include <string>
#include <string_view>

namespace lumora {

struct Connection;
class NetworkManager;

/// Lets everybody in a session hear each other: the microphone's sound goes to the server, and from there to all
/// others. The microphone is open only while this user may and wants to speak, and only speech leaves the device.
class VoiceChat : public Component {
public:
    /// Whether and how loudly somebody speaks just now. The amplitude goes from 0 to 1.
    struct State {
        bool speaking = false;
        float amplitude = 0;
    };

    explicit VoiceChat(NetworkManager& manager, std::unique_ptr<Microphone> microphone = nullptr);
    ~VoiceChat() override;

    /// The name of this device's own voice, the same for the whole run.
    const std::string& LocalPlayerName() const { return localName; }
    /// Null when nobody with this name was heard yet.
    const State* FindState(std::string_view name) const;

    /// On: nobody hears this user. On from the start.
    void SetMuted(bool on) { muted = on; }
    bool IsMuted() const { return muted; }
    /// On: this user hears nobody.
    void SetDeafened(bool on);
    /// Off: the session lets this user not speak, whatever the user wants.
    void SetTriggerEnabled(bool on) { triggerEnabled = on; }
    /// Raised when this user wants to speak and no microphone opens. The user is muted again.
    Event<> onNoMicrophone;

    /// Set by the server: whether this device may speak under this name.
    std::function<bool(const Connection& from, std::string_view name)> maySpeak;
    /// Set by the server: whether this device gets what the others say.
    std::function<bool(const Connection& to)> mayListen;

    void Awake() override;
    void Update() override;
    void OnDestroy() override;

    /// 20 ms of somebody's speech.
    struct Speech {
        std::string name;
        /// The number of the packet, counted from 1.
        uint32_t number = 0;
        std::vector<uint8_t> data;
        static auto Fields(auto& of) { return std::tie(of.name, of.number, of.data); }
    };

private:
    struct Speaker;

    void OpenMicrophone(bool on);
    bool Speaks() const;
    void Listen();
    void Say(std::span<const float> block);
    void Hear(const Speech& speech);
    void Silence();

    NetworkManager& manager;
    std::unique_ptr<Microphone> microphone;
    std::unique_ptr<OpusEncoder> encoder;
    std::string localName;
    std::map<std::string, std::unique_ptr<Speaker>, std::less<>> speakers;
    std::vector<float> recorded;
    uint32_t lastNumber = 0;
    double speakingUntil = 0;
    bool muted = true, deafened = false, triggerEnabled = true, open = false;
};

} // namespace lumora
