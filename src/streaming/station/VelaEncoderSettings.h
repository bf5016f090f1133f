#pragma once

#include "engine/base/Event.h"
#include "engine/scene/Component.h"
#include "streaming/liveview/EncoderSettingsData.h"

#include <optional>
#include <string>

namespace lumora {

class VelaConnectionManager;
class VelaNetworkManager;

/// A guide's station agrees with the headset that it watches how the picture is encoded. It asks until the headset has
/// confirmed, and again when the guide has chosen anew.
class VelaEncoderSettings : public Component {
public:
    VelaEncoderSettings(VelaNetworkManager& manager, VelaConnectionManager& connection)
        : manager(manager), connection(connection) {}

    /// The guide's choice, which is kept over runs.
    const EncoderSettingsData& Settings() const { return settings; }
    void ApplySettings(const EncoderSettingsData& newSettings);
    /// Asks the connected headset for it; the next one is asked anyway.
    void RequestEncoderSettings();
    /// What the headset has confirmed, or before that the guide's choice.
    EncoderSettingsData GetActiveSettings() const { return confirmedSettings.value_or(settings); }
    /// Whether the connected headset has agreed in time.
    bool StreamAccepted() const { return streamAccepted; }

    Event<> onStreamAccepted;
    /// With the headset's address, which does not answer.
    Event<const std::string&> onVerificationTimeout;
    /// Each time that the headset confirms.
    Event<const EncoderSettingsData&> onConfirmed;

    void Awake() override;
    void Update() override;

private:
    void Send();
    Routine AnnouncePort();
    Routine AskUntilConfirmed();
    void OnConnectionEstablished(const std::string& serverIP);
    void OnReceivedStringData(const std::string& text);
    void Forget();

    VelaNetworkManager& manager;
    VelaConnectionManager& connection;
    EncoderSettingsData settings = EncoderSettingsData::Load();
    std::optional<EncoderSettingsData> confirmedSettings;
    bool streamAccepted = false, verifyResolved = false, isPending = false;
    double lastSettingsSendTime = -1;
    RoutineHandle asking, announcing;
};

} // namespace lumora
