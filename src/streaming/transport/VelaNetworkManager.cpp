#include "streaming/transport/VelaNetworkManager.h"

#include "engine/scene/Object.h"
#include "foundation/edition/EnumNames.h"
#include "foundation/edition/LumoraConfig.h"
#include "foundation/storage/VelaLogging.h"
#include "services/diagnostics/ProbeText.h"
#include "streaming/transport/VelaClientComponent.h"
#include "streaming/transport/VelaServerComponent.h"

namespace lumora {

static bool IsThisDevice(const std::string& address) {
    return address == LumoraConfig::localIP || address == "127.0.0.1" || address == "localhost";
}

void VelaNetworkManager::Awake() {
    Claim(*this);
    auto log = [this](auto& event, const char* name) {
        event.Add(*this,
                  [name](auto&& what) { VelaLogging::Log(fmt::format("{}: {}", name, what), "VelaNetworkManager"); });
    };
    log(onFoundServerEvent, "OnFoundServer");
    log(onLostServerEvent, "OnLostServer");
    log(onClientConnectedEvent, "OnClientConnected");
    log(onClientDisconnectedEvent, "OnClientDisonnected");
    log(onConnectionCountChangedEvent, "OnConnectionCountChanged");
}

void VelaNetworkManager::InitAsServer() { Init(VelaNetworkType::Server); }

void VelaNetworkManager::InitAsClient() { Init(VelaNetworkType::Client); }

void VelaNetworkManager::Init(VelaNetworkType type) {
    if (initialised) Close();
    reopening.Stop();
    networkType = type;
    if (type == VelaNetworkType::Client)
        client = GetObject().Add<VelaClientComponent>(*this);
    else
        server = GetObject().Add<VelaServerComponent>(*this);
    initialised = true;
}

void VelaNetworkManager::Close() {
    initialised = false;
    reopening.Stop();
    // The old server is closed at once, since the new one needs its port.
    if (server) server->SetEnabled(false), server->Destroy();
    if (client) client->SetEnabled(false), client->Destroy();
    server = nullptr;
    client = nullptr;
    serverSettings.connectionCount = 0;
    clientSettings.isConnected = false;
    clientSettings.serverIP.clear();
}

void VelaNetworkManager::SendToAll(std::string_view data, VelaPacketDataType type, bool reliable) {
    Send({type, VelaSendType::All, 0, {}, std::string(data)}, reliable);
}

void VelaNetworkManager::SendToServer(std::string_view data, VelaPacketDataType type, bool reliable) {
    Send({type, VelaSendType::Server, 0, {}, std::string(data)}, reliable);
}

void VelaNetworkManager::SendToOthers(std::string_view data, VelaPacketDataType type, bool reliable) {
    Send({type, VelaSendType::Others, 0, {}, std::string(data)}, reliable);
}

void VelaNetworkManager::SendToTarget(std::string_view data, const std::string& address, VelaPacketDataType type,
                                      bool reliable) {
    Send({type, VelaSendType::TargetIP, 0, address, std::string(data)}, reliable);
}

void VelaNetworkManager::Send(VelaPacket packet, bool reliable) {
    if (!initialised || (client && !client->IsConnected())) return;
    bool targeted = packet.sendType == VelaSendType::TargetIP;
    if (targeted && IsThisDevice(packet.targetIP) && !(server && server->TargetClientExists(packet.targetIP)))
        return Deliver(packet, packet.targetIP);
    if (client) {
        if (clientSettings.forceBroadcast && packet.sendType == VelaSendType::All)
            Deliver(packet, LumoraConfig::localIP);
        return client->AddPacket(std::move(packet), reliable);
    }
    if (packet.sendType != VelaSendType::Server) server->AddPacket(packet, reliable);
    if (packet.sendType == VelaSendType::Server || packet.sendType == VelaSendType::All)
        Deliver(packet, LumoraConfig::localIP);
}

void VelaNetworkManager::Deliver(const VelaPacket& packet, const std::string& sender) {
    switch (packet.dataType) {
    case VelaPacketDataType::rawByte: return onReceivedByteDataEvent(packet.payload, sender);
    case VelaPacketDataType::stringData: return onReceivedStringDataEvent(packet.payload, sender);
    case VelaPacketDataType::networkTransform: return onReceivedNetworkTransform(packet.payload, sender);
    case VelaPacketDataType::networkFunction: return onReceivedNetworkFunction(packet.payload, sender);
    }
}

void VelaNetworkManager::Receive(const VelaPacket& packet, const std::string& sender, bool isForOthers) {
    if (!isForOthers) Deliver(packet, sender);
    // A listener may have closed the link.
    bool named = networkType == VelaNetworkType::Server;
    if (getRawReceivedData.HasListeners()) getRawReceivedData(packet.Write(named), sender);
}

std::string VelaNetworkManager::Status() const {
    auto milliseconds = [](double seconds) { return int64_t(seconds * 1000); };
    std::string text = fmt::format("Network Type: {}\nLocal IP: {}\n", NameOf(networkType), LumoraConfig::localIP);
    if (networkType == VelaNetworkType::Client) {
        text += fmt::format("Is Connected: {}\n", YesOrNo(clientSettings.isConnected));
        if (client && clientSettings.isConnected)
            text += fmt::format("last send: {}\nlast received: {}\n", milliseconds(client->LastSentTime()),
                                milliseconds(client->LastReceivedTime()));
        return text;
    }
    text += fmt::format("Connection Count: {}\n", serverSettings.connectionCount);
    if (!server) return text;
    for (auto& station : server->GetConnectedClientsSnapshot())
        text += fmt::format("connected ip: {}\nlast seen: {}\nlast send: {}\n", station.IP,
                            milliseconds(station.lastSeen), milliseconds(station.lastSent));
    return text;
}

void VelaNetworkManager::CloseClientConnection(const std::string& address) {
    if (server) server->CloseClientConnection(address);
}

void VelaNetworkManager::CloseAllClientsConnection() {
    if (!server) return;
    for (auto& station : server->GetConnectedClientsSnapshot()) server->CloseClientConnection(station.IP);
}

bool VelaNetworkManager::UpdateClientPort(const std::string& address, int port) {
    return server && server->UpdateClientPort(address, port);
}

bool VelaNetworkManager::RestsInBackground() {
    const LumoraConfig& config = LumoraConfig::Get();
    return config.BuildForType() == XRDeviceType::VrHeadset || config.buildForBrand == XRDeviceBrand::Tablet;
}

void VelaNetworkManager::OnPause(bool paused) {
    if (paused) {
        interrupted = initialised;
    } else if (std::exchange(interrupted, false)) {
        Close();
        reopening = After(1, [this] { Init(networkType); });
    }
}

} // namespace lumora
