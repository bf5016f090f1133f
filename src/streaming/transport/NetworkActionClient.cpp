#include "streaming/transport/NetworkActionClient.h"

#include "engine/base/ByteReader.h"
#include "engine/base/Clock.h"
#include "engine/scene/MethodTable.h"
#include "engine/scene/Object.h"
#include "foundation/edition/Customization.h"
#include "streaming/transport/NetworkDiscovery.h"

namespace lumora {

[[maybe_unused]] static const bool commandsCanBeSent = MethodTable::Add<NetworkActionClient>(
    "RpcSend", [](NetworkActionClient& client, std::string_view text) { client.RpcSend(text); });

/// A frame that claims to be longer is invalid.
static constexpr uint32_t longestActionFrame = 1 << 20;

void NetworkActionClient::Start() {
    auto* beacon = GetObject().Get<NetworkDiscovery>();
    if (!beacon || !IP.empty()) return;
    beacon->getServerIPEvent.Add(*this, [this, beacon](auto& address) {
        // One server may answer from two networks in turn.
        if (!connection.IsConnected()) SetServer(address, beacon->streamingPort);
    });
}

void NetworkActionClient::SetServer(const std::string& address, int port) {
    if (IP == address && serverListenPort == port) return;
    IP = address;
    serverListenPort = port;
    Disconnect();
}

/// After this, the next connection is made at once.
void NetworkActionClient::Disconnect() {
    connection.Close();
    received.clear();
    lastReceived = 0;
    SetConnected(false);
}

void NetworkActionClient::OnDisable() {
    commands.Close();
    Disconnect();
}

void NetworkActionClient::Send(char kind, std::string_view payload) {
    if (isConnected) commands.Send(kind + ("Rpc" + std::string(payload)), IP, serverListenPort);
}

void NetworkActionClient::SetConnected(bool on) {
    if (std::exchange(isConnected, on) != on) (on ? onConnectedEvent : onDisconnectedEvent)();
}

void NetworkActionClient::Connect() {
    received.clear();
    greeted = false;
    lastReceived = Time::Real();
    connection.Connect(IP, serverListenPort + 1);
}

void NetworkActionClient::Update() {
    if (IP.empty()) return;
    bool silent = Time::Real() - lastReceived > timeoutSeconds;
    if (silent) SetConnected(false);
    if (silent || lastReceived == 0) Connect();
    if (!greeted && connection.IsConnected()) {
        connection.Send(std::string(1, '\0'));
        greeted = true;
    }
    if (auto more = connection.Receive())
        received += *more;
    else
        SetConnected(false);
    TakeFrames();
}

/// What another device has sent begins with "Cmd".
void NetworkActionClient::Hear(const std::string& text) {
    onReceivedStringDataEvent(text);
    Customization::Get().appController.onMessage(text.starts_with("Cmd") ? text.substr(3) : text);
}

void NetworkActionClient::TakeFrames() {
    for (;;) {
        ByteReader reader(received);
        uint32_t length = reader.U32();
        if (!reader.Failed() && length > longestActionFrame) return connection.Close();
        std::string message(reader.Raw(length));
        if (reader.Failed()) return;
        received.erase(0, sizeof length + length);
        lastReceived = Time::Real();
        SetConnected(true);
        if (message.starts_with("Norm")) Hear(message.substr(4));
        if (message.starts_with("Byte")) onReceivedByteDataEvent(message.substr(4));
    }
}

} // namespace lumora
