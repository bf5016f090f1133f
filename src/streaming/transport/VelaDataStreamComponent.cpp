#include "streaming/transport/VelaDataStreamComponent.h"

#include "engine/base/Clock.h"
#include "engine/net/LocalAddress.h"
#include "engine/scene/MethodTable.h"
#include "foundation/edition/Customization.h"
#include "foundation/edition/LumoraConfig.h"
#include "foundation/storage/VelaLogging.h"
#include "streaming/transport/VelaNetworkManager.h"

namespace lumora {

[[maybe_unused]] static const bool bytesCanBeStreamed = MethodTable::Add<VelaDataStreamComponent>(
    "StreamData", [](VelaDataStreamComponent& stream, std::string_view bytes) { stream.StreamData(bytes); });

static constexpr int mostDatagramsAtOnce = 1000;
static constexpr size_t mostConnections = 16;

void VelaDataStreamComponent::OnEnable() { opening = StartRoutine(Open()); }

Routine VelaDataStreamComponent::Open() {
    if (dataStreamType == VelaDataStreamType::Receiver && protocol == VelaProtocol::UDP) {
        // Senders wait for a byte from each device that wants to receive.
        lastReceived = Time::Real();
        co_await RealSeconds(0.5);
        if (UdpSocket probe; probe.Open()) probe.Send({"", 1}, BroadcastAddress(LumoraConfig::localIP), port);
        co_await RealSeconds(0.5);
    }
    // The port may be in use by another program for a while.
    std::string error, told;
    while (!OpenSocket(error)) {
        if (std::exchange(told, error) != error)
            VelaLogging::Warning(fmt::format("Port {}: {}", port, error), "VelaDataStream");
        co_await RealSeconds(1);
    }
}

void VelaDataStreamComponent::OnPause(bool paused) {
    if (!std::exchange(interrupted, paused) || paused || !ActiveAndEnabled()) return;
    OnDisable();
    OnEnable();
}

void VelaDataStreamComponent::OnFocus(bool focused) {
    if (VelaNetworkManager::RestsInBackground()) OnPause(!focused);
}

bool VelaDataStreamComponent::OpenSocket(std::string& error) {
    bool sends = dataStreamType == VelaDataStreamType::Sender, open = true;
    if (protocol == VelaProtocol::UDP || sends)
        open = datagrams.Open(sends ? 0 : port, &error);
    else if (socketType == VelaTCPSocketType::TCPServer)
        open = listener.Listen(port, &error);
    if (open && !sends && transferType == VelaUDPTransferType::Multicast) datagrams.Join(multicastAddress);
    return open;
}

void VelaDataStreamComponent::OnDisable() {
    opening.Stop();
    datagrams.Close();
    listener.Close();
    connections.clear();
}

bool VelaDataStreamComponent::IsConnected() const { return Time::Real() - lastReceived < 10; }

void VelaDataStreamComponent::StreamData(std::string_view bytes) {
    if (dataStreamType != VelaDataStreamType::Sender) return;
    switch (transferType) {
    case VelaUDPTransferType::Unicast:
        if (!clientIPs.empty()) datagrams.Send(bytes, clientIPs[0], port);
        break;
    case VelaUDPTransferType::MultipleUnicast:
        for (const std::string& address : clientIPs) datagrams.Send(bytes, address, port);
        break;
    case VelaUDPTransferType::Multicast: datagrams.Send(bytes, multicastAddress, port); break;
    case VelaUDPTransferType::Broadcast: datagrams.Send(bytes, BroadcastAddress(LumoraConfig::localIP), port); break;
    }
}

void VelaDataStreamComponent::Update() {
    if (dataStreamType == VelaDataStreamType::Sender) return;
    if (protocol == VelaProtocol::TCP) return ReceiveConnections();
    for (int i = 0; i < mostDatagramsAtOnce; i++) {
        auto datagram = datagrams.Receive(0);
        if (!datagram) return;
        Hear(datagram->data);
    }
}

void VelaDataStreamComponent::ReceiveConnections() {
    while (auto connection = listener.Accept())
        if (connections.size() < mostConnections) connections.push_back(std::move(connection));
    if (socketType == VelaTCPSocketType::TCPClient && connections.empty() && Time::Real() - lastAttempt > 1) {
        lastAttempt = Time::Real();
        connections.push_back(std::make_unique<TcpSocket>());
        connections.back()->Connect(serverIP, port);
    }
    std::vector<std::string> arrived;
    std::erase_if(connections, [&](auto& connection) {
        auto bytes = connection->Receive();
        if (bytes && !bytes->empty()) arrived.push_back(std::move(*bytes));
        return !bytes;
    });
    for (const std::string& bytes : arrived) Hear(bytes);
}

void VelaDataStreamComponent::Hear(const std::string& bytes) {
    lastReceived = Time::Real();
    onReceivedByteDataEvent(bytes);
    Customization::Get().appController.onMessage(bytes);
}

} // namespace lumora
