#pragma once

#include "engine/base/Event.h"
#include "engine/scene/Component.h"
#include "streaming/liveview/EncoderSettingsData.h"

#include <optional>
#include <string>

namespace lumora {

class VelaConnectionManager;
class VelaNetworkManager;

/// On a guide's station: agrees with the watched headset how the picture is encoded. It asks until the headset has
/// confirmed, and again when the guide changes the settings.
class VelaEncoderSettings : public Component {
public:
    VelaEncoderSettings(VelaNetworkManager& manager, VelaConnectionManager& connection)
        : manager(manager), connection(connection) {}

    /// The guide's settings, which are kept over runs.
    const EncoderSettingsData& Settings() const { return settings; }
    void ApplySettings(const EncoderSettingsData& newSettings);
    /// Sends the settings to the connected headset. Headsets that connect later get them without this call.
    void RequestEncoderSettings();
    /// The settings that the headset has confirmed; before that the guide's own.
    EncoderSettingsData GetActiveSettings() const { return confirmedSettings.value_or(settings); }
    /// Whether the connected headset has agreed in time.
    bool StreamAccepted() const { return streamAccepted; }

    Event<> onStreamAccepted;
    /// Gets the address of the headset that does not answer.
    Event<const std::string&> onVerificationTimeout;
    /// Raised each time that the headset confirms the settings.
    Event<const EncoderSettingsData&> onConfirmed;

    void Awake() override;
    void Update() override;

private:
    void Send();
    void AskAfterSilence();
    Routine AnnouncePort();
    Routine AskUntilConfirmed();
    void OnConnectionEstablished(const std::string& serverIP);
    void OnReceivedStringData(const std::string& text);
    void Forget();

    VelaNetworkManager& manager;
    VelaConnectionManager& connection;
    EncoderSettingsData settings = EncoderSettingsData::Load();
    std::optional<EncoderSettingsData> confirmedSettings;
    bool streamAccepted = false, verifyResolved = false, isPending = false, wasSilent = false;
    double lastSettingsSendTime = -1;
    RoutineHandle asking, announcing;
};

} // namespace lumora
