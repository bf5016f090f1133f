#include "streaming/station/VelaEncoderSettings.h"

#include "engine/base/Clock.h"
#include "foundation/edition/LumoraConfig.h"
#include "foundation/preferences/Preferences.h"
#include "foundation/storage/VelaLogging.h"
#include "services/diagnostics/ProbeText.h"
#include "streaming/station/VelaConnectionManager.h"
#include "streaming/transport/VelaClientComponent.h"
#include "streaming/transport/VelaNetworkManager.h"

namespace lumora {

namespace {

/// In seconds.
constexpr double settingsSendCooldown = 0.5, settingsRetryInterval = 2, portAnnounceInterval = 1,
                 lateAnnounceInterval = 5;
constexpr int settingsRetryMax = 3, portAnnounceMax = 8;

void LogAgreement(std::string_view message) { VelaLogging::Log(message, "VelaEncoderSettings"); }

} // namespace

void VelaEncoderSettings::Awake() {
    manager.onReceivedStringDataEvent.Add(*this, [this](auto& text, auto&) { OnReceivedStringData(text); });
    auto lookForHeadset = [this] {
        Forget();
        announcing = StartRoutine(AnnouncePort());
    };
    connection.onConnectionBegins.Add(*this, lookForHeadset);
    connection.onConnectionEstablished.Add(*this, [this](auto& address) { OnConnectionEstablished(address); });
    connection.onConnectionLostEvent.Add(*this, [lookForHeadset](auto&) { lookForHeadset(); });
    connection.onConnectionClosed.Add(*this, [this] { Forget(); });
}

void VelaEncoderSettings::Forget() {
    asking.Stop();
    announcing.Stop();
    confirmedSettings.reset();
    streamAccepted = verifyResolved = isPending = false;
}

void VelaEncoderSettings::ApplySettings(const EncoderSettingsData& newSettings) {
    settings.CopyFrom(newSettings);
    settings.ClampValues();
    settings.Save();
}

/// Sent even before the headset has answered: it may need to learn first at which port this station listens.
void VelaEncoderSettings::Send() {
    if (!manager.Client()) return;
    EncoderSettingsData request = settings.AsSettingsRequest();
    request.clientListenPort = manager.Client()->ClientListenPort();
    request.clientIP = LumoraConfig::localIP;
    LogAgreement("Requesting encoder settings: " + request.ToJson());
    manager.Client()->AddPacket({VelaPacketDataType::stringData, VelaSendType::Server, 0, {}, request.ToJson()}, false);
    lastSettingsSendTime = Time::Now();
}

void VelaEncoderSettings::RequestEncoderSettings() { isPending = connection.IsConnected(); }

/// A headset whose player was started anew has forgotten what it had agreed to, and may be back before the link counts
/// as lost.
void VelaEncoderSettings::AskAfterSilence() {
    constexpr double noticedSilence = 1.5;
    auto* client = manager.Client();
    bool silent = client && Time::Real() - client->LastReceivedTime() > noticedSilence;
    if (std::exchange(wasSilent, silent) && !silent && confirmedSettings) RequestEncoderSettings();
}

void VelaEncoderSettings::Update() {
    AskAfterSilence();
    if (!isPending || Time::Now() - lastSettingsSendTime < settingsSendCooldown) return;
    isPending = false;
    Send();
}

/// A headset sends its answers to the usual port until it knows the right one. One that has just started may be slow.
Routine VelaEncoderSettings::AnnouncePort() {
    if (!manager.Client() || manager.Client()->ClientListenPort() == preferences.velaClientPort.Standard()) co_return;
    LogAgreement(fmt::format("Blind-announcing non-default listen port {} to {}", manager.Client()->ClientListenPort(),
                             manager.Client()->ServerIP()));
    for (int attempt = 1; manager.Client() && !connection.IsConnected(); attempt++) {
        Send();
        co_await Seconds(attempt < portAnnounceMax ? portAnnounceInterval : lateAnnounceInterval);
    }
}

void VelaEncoderSettings::OnConnectionEstablished(const std::string& serverIP) {
    Forget();
    asking = StartRoutine(AskUntilConfirmed());
    LogAgreement("Connection established to " + serverIP + ", requested encoder settings");
}

Routine VelaEncoderSettings::AskUntilConfirmed() {
    for (int attempt = 0; attempt <= settingsRetryMax; attempt++) {
        if (attempt > 0)
            LogAgreement(fmt::format("Settings retry {}/{} (IsConnected={})", attempt, settingsRetryMax,
                                     YesOrNo(connection.IsConnected())));
        Send();
        co_await Seconds(settingsRetryInterval);
    }
    verifyResolved = true;
    LogAgreement("No confirmation arrived within the retry budget");
    if (manager.Client()) onVerificationTimeout(manager.Client()->ServerIP());
}

void VelaEncoderSettings::OnReceivedStringData(const std::string& text) {
    auto confirmation = EncoderSettingsData::FromJson(text);
    if (!confirmation || confirmation->action != "encoderSettingsConfirmed") return;
    asking.Stop();
    confirmedSettings = confirmation;
    LogAgreement("Server confirmed encoder settings: " + confirmation->ToString());
    if (!std::exchange(verifyResolved, true)) {
        streamAccepted = true;
        onStreamAccepted();
    }
    onConfirmed(*confirmation);
}

} // namespace lumora
