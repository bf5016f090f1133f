#pragma once

#include "engine/scene/Component.h"

#include <map>
#include <memory>
#include <string>
#include <string_view>

namespace lumora {

class NetworkManager;

/// Lets everybody in a session hear each other: the microphone goes to the server, and from there to all others.
class VoiceChat : public Component {
public:
    /// How somebody speaks just now. The amplitude goes from 0 to 1.
    struct State {
        bool speaking = false;
        float amplitude = 0;
    };

    explicit VoiceChat(NetworkManager& manager);
    ~VoiceChat() override;

    /// The name of this device's own voice, the same for the whole run.
    const std::string& LocalPlayerName() const { return localName; }
    /// Null for a name that was not heard yet.
    const State* FindState(std::string_view name) const;

    /// Nobody hears this user. So it begins.
    void SetMuted(bool on);
    bool IsMuted() const { return muted; }
    /// This user hears nobody.
    void SetDeafened(bool on);
    bool IsDeafened() const { return deafened; }
    /// Withheld by the session, whatever the user wants.
    void SetTriggerEnabled(bool on);
    bool IsTriggerEnabled() const { return triggerEnabled; }

    static int MicrophoneCount();

private:
    std::string localName;
    std::map<std::string, State, std::less<>> states;
    bool muted = true, deafened = false, triggerEnabled = true;
};

} // namespace lumora
