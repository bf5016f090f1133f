#include "streaming/station/VelaConnectionManager.h"

#include "engine/base/Clock.h"
#include "foundation/storage/VelaLogging.h"
#include "streaming/station/VelaHeadsetDiscovery.h"
#include "streaming/transport/VelaClientComponent.h"
#include "streaming/transport/VelaNetworkManager.h"

namespace lumora {

static constexpr double connectionTimeout = 10;

static void LogConnection(std::string_view message) { VelaLogging::Log(message, "VelaConnectionManager"); }

void VelaConnectionManager::Awake() {
    manager.onFoundServerEvent.Add(*this, [this](auto& address) { OnConnectionFound(address); });
    manager.onLostServerEvent.Add(*this, [this](auto& address) { OnConnectionLost(address); });
}

bool VelaConnectionManager::IsConnected() const { return manager.Client() && manager.Client()->IsConnected(); }

bool VelaConnectionManager::LooksForHeadset() const { return manager.Initialised(); }

std::string VelaConnectionManager::GetConnectionState() const {
    if (!currentConnectingHeadsetId.empty()) return "Connecting";
    if (IsConnected()) return "Connected";
    return currentConnectedHeadsetId.empty() ? "Idle" : "Lost";
}

void VelaConnectionManager::ConnectToVelaServer(const std::string& headsetUniqueId) {
    std::string id = headsetUniqueId;
    VelaCustomHeadsetInfo* headset = discovery.GetHeadset(id);
    if (!headset || id == currentConnectingHeadsetId) return;
    if (IsConnected() && manager.Client()->ServerIP() != headset->serverIP) {
        LogConnection(fmt::format("Switching connection from {} to {} (headset: {})", manager.Client()->ServerIP(),
                                  headset->serverIP, id));
        manager.Close();
    }
    ClearConnectingFlag();
    currentConnectingHeadsetId = wantedHeadset = id;
    connectionStartTime = Time::Now();
    headset->isConnecting = true;
    manager.clientSettings.autoNetworkDiscovery = false;
    if (!manager.Initialised()) manager.InitAsClient();
    LogConnection(fmt::format("Configuring VelaClient: ServerIP={}, ServerListenPort={}", headset->serverIP,
                              headset->velaServerPort));
    manager.Client()->SetServer(headset->serverIP, headset->velaServerPort);
    onConnectionBegins();
    discovery.NotifyHeadsetUpdated(id);
    // The same headset is connected already, under another name.
    if (IsConnected()) OnConnectionFound(headset->serverIP);
}

void VelaConnectionManager::ClearConnectingFlag() {
    std::string id = std::exchange(currentConnectingHeadsetId, {});
    if (VelaCustomHeadsetInfo* headset = discovery.GetHeadset(id)) headset->isConnecting = false;
    discovery.NotifyHeadsetUpdated(id);
}

void VelaConnectionManager::Update() {
    // When a headset has sent this station away, the link is closed, and nothing looks for the headset any more.
    if (!wantedHeadset.empty() && !manager.Initialised() && !resuming.Running()) {
        LogConnection("The link was closed by headset " + wantedHeadset);
        return Fail(std::exchange(wantedHeadset, {}));
    }
    if (currentConnectingHeadsetId.empty() || Time::Now() - connectionStartTime <= connectionTimeout) return;
    LogConnection(
        fmt::format("Connection timeout after {}s for headset {}", connectionTimeout, currentConnectingHeadsetId));
    Fail(std::string(currentConnectingHeadsetId));
}

void VelaConnectionManager::Fail(const std::string& headsetUniqueId) {
    ClearConnectingFlag();
    onConnectionFailed(headsetUniqueId);
}

void VelaConnectionManager::OnConnectionFound(const std::string& serverIP) {
    LogConnection("Connection established to server: " + serverIP);
    VelaCustomHeadsetInfo* headset = discovery.GetHeadset(wantedHeadset);
    if (!headset || headset->serverIP != serverIP) headset = discovery.FindHeadsetByServerIP(serverIP);
    if (!headset) return;
    headset->isConnecting = headset->wasConnectionLost = false;
    headset->isConnected = true;
    currentConnectedHeadsetId = headset->uniqueId;
    currentConnectingHeadsetId.clear();
    discovery.NotifyHeadsetUpdated(currentConnectedHeadsetId);
    onConnectionEstablished(serverIP);
}

void VelaConnectionManager::OnConnectionLost(const std::string& serverIP) {
    LogConnection("Connection lost to server: " + serverIP);
    std::string id = std::exchange(currentConnectedHeadsetId, {});
    if (VelaCustomHeadsetInfo* headset = discovery.GetHeadset(id)) {
        headset->isConnected = false;
        headset->wasConnectionLost = headset->isViewed;
    }
    onConnectionLostEvent(serverIP);
    discovery.NotifyHeadsetUpdated(id);
}

void VelaConnectionManager::CloseConnection() {
    LogConnection("Closing client connection");
    wantedHeadset.clear();
    ClearConnectingFlag();
    manager.Close();
    LogConnection("Connection closed");
    for (const std::string& id : discovery.GetAllHeadsets())
        if (VelaCustomHeadsetInfo* headset = discovery.GetHeadset(id);
            headset && std::exchange(headset->wasConnectionLost, false))
            discovery.NotifyHeadsetUpdated(id);
    onConnectionClosed();
}

void VelaConnectionManager::OnPause(bool paused) {
    if (paused)
        resumedHeadset = manager.Initialised() ? wantedHeadset : "";
    else if (!resumedHeadset.empty())
        resuming.Stop(), resuming = StartRoutine(Resume(std::exchange(resumedHeadset, {})));
}

void VelaConnectionManager::OnFocus(bool focused) {
    if (VelaNetworkManager::RestsInBackground()) OnPause(!focused);
}

/// The link itself opens again a second after the pause.
Routine VelaConnectionManager::Resume(std::string headset) {
    co_await RealSeconds(1.3);
    if (IsConnected() || headset != wantedHeadset) co_return;
    ClearConnectingFlag();
    if (VelaCustomHeadsetInfo* known = discovery.GetHeadset(headset))
        LogConnection(fmt::format("Auto-reconnecting to {} ({}:{}) after client resume", headset, known->serverIP,
                                  known->velaServerPort));
    ConnectToVelaServer(headset);
}

} // namespace lumora
