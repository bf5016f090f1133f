#include "streaming/transport/NetworkActionServer.h"

#include "engine/base/ByteWriter.h"
#include "engine/base/Clock.h"
#include "engine/scene/Object.h"
#include "foundation/edition/Customization.h"
#include "foundation/storage/VelaLogging.h"
#include "streaming/transport/NetworkDiscovery.h"

namespace lumora {

namespace {

constexpr size_t mostTexts = 30, mostByteMessages = 1000, mostClients = 64;
/// In seconds.
constexpr double heartbeat = 0.5, patienceForHello = 5;

std::string Frame(std::string_view message) {
    ByteWriter frame;
    frame.U32(uint32_t(message.size()));
    frame.Raw(message);
    return frame.Take();
}

} // namespace

void NetworkActionServer::OnEnable() { opening = StartRoutine(Open()); }

/// The ports may be in use by another program for a while.
Routine NetworkActionServer::Open() {
    std::string error, told;
    while (!commands.Open(serverListenPort, &error) || !listener.Listen(serverListenPort + 1, &error)) {
        if (std::exchange(told, error) != error) VelaLogging::Warning("Socket exception: " + error, "NetworkAction");
        co_await RealSeconds(1);
    }
}

void NetworkActionServer::Start() {
    auto* beacon = GetObject().Get<NetworkDiscovery>();
    if (beacon && beacon->streamingPort == 0) beacon->streamingPort = serverListenPort;
}

void NetworkActionServer::OnDisable() {
    opening.Stop();
    commands.Close();
    listener.Close();
    clients.clear();
    messages.clear();
}

void NetworkActionServer::AddCmd(std::string_view text) {
    if (!clients.empty() && messages.size() < mostTexts) messages.push_back("Norm" + std::string(text));
}

void NetworkActionServer::AddCmdBytes(std::string_view bytes) {
    if (!clients.empty() && messages.size() < mostByteMessages) messages.push_back("Byte" + std::string(bytes));
}

void NetworkActionServer::Update() {
    AcceptClients();
    for (size_t i = 0; i < mostByteMessages; i++) {
        auto datagram = commands.Receive(0);
        if (!datagram) break;
        Read(*datagram);
    }
    SendMessages();
}

void NetworkActionServer::AcceptClients() {
    while (auto connection = listener.Accept())
        if (clients.size() < mostClients) clients.push_back({std::move(connection), false, Time::Real()});
    std::erase_if(clients, [](Client& client) {
        auto said = client.connection->Receive();
        client.greeted |= said && !said->empty();
        return !said || (!client.greeted && Time::Real() - client.since > patienceForHello);
    });
}

void NetworkActionServer::Read(const UdpSocket::Datagram& datagram) {
    constexpr size_t headSize = 4;
    const std::string& data = datagram.data;
    auto isSender = [&](const Client& client) { return client.connection->PeerAddress() == datagram.address; };
    if (data.size() < headSize || data.substr(1, 3) != "Rpc" || std::ranges::none_of(clients, isSender)) return;
    std::string payload = data.substr(headSize);
    if (data[0] != 0) {
        AddCmd("Cmd" + payload);
        onReceivedStringDataEvent(payload);
        Customization::Get().appController.onMessage(payload);
    } else {
        AddCmdBytes(payload);
        onReceivedByteDataEvent(payload);
    }
}

/// A message without content keeps a silent connection from looking broken.
void NetworkActionServer::SendMessages() {
    if (messages.empty() && Time::Real() - lastMessage > heartbeat) messages.push_back(std::string(1, '\0'));
    if (!messages.empty()) lastMessage = Time::Real();
    for (const std::string& message : std::exchange(messages, {}))
        for (Client& client : clients) client.connection->Send(Frame(message));
}

} // namespace lumora
