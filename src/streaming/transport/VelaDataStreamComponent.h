#pragma once

#include "engine/base/Event.h"
#include "engine/net/TcpSocket.h"
#include "engine/net/UdpSocket.h"
#include "engine/scene/Component.h"
#include "foundation/edition/SettingsClass.h"

#include <string>
#include <vector>

namespace lumora {

enum class VelaDataStreamType { Receiver, Sender };
enum class VelaProtocol { UDP, TCP };
enum class VelaUDPTransferType { Unicast, MultipleUnicast, Multicast, Broadcast };
enum class VelaTCPSocketType { TCPServer, TCPClient };

/// Sends plain bytes to other devices and receives them, without a protocol of our own: for programs that have their
/// own. Datagrams go both ways; connections only receive.
class VelaDataStreamComponent : public Component, public SettingsClass {
public:
    using SettingsClass::SettingsClass;

    SETTING(VelaDataStreamType, dataStreamType, VelaDataStreamType::Receiver, "Receiver or Sender");
    SETTING(VelaProtocol, protocol, VelaProtocol::UDP, "UDP, or TCP for a receiver");
    SETTING(VelaUDPTransferType, transferType, VelaUDPTransferType::Unicast,
            "to whom datagrams go: Unicast, MultipleUnicast, Multicast, Broadcast");
    SETTING(VelaTCPSocketType, socketType, VelaTCPSocketType::TCPServer, "others connect, or it connects itself");
    SETTING(int, port, 3001, "at which the receiver listens");
    SETTING(std::string, serverIP, "127.0.0.1", "where a TCP client connects");
    SETTING(std::vector<std::string>, clientIPs, {"127.0.0.1"}, "the first one gets Unicast, all get MultipleUnicast");
    SETTING(std::string, multicastAddress, "239.255.255.255", "the group that gets Multicast");

    void StreamData(std::string_view bytes);
    /// The received bytes: a datagram, or a part of a connection's data.
    Event<const std::string&> onReceivedByteDataEvent;
    /// Whether data have arrived within the last ten seconds.
    bool IsConnected() const;

    void OnEnable() override;
    void Update() override;
    void OnDisable() override;
    /// The system may have closed the sockets during the pause.
    void OnPause(bool paused) override;
    void OnFocus(bool focused) override;

private:
    Routine Open();
    bool OpenSocket(std::string& error);
    void ReceiveConnections();
    void Hear(const std::string& bytes);

    UdpSocket datagrams;
    TcpSocket listener;
    std::vector<std::unique_ptr<TcpSocket>> connections;
    double lastReceived = -1e9, lastAttempt = -1e9;
    RoutineHandle opening;
    bool interrupted = false;
};

} // namespace lumora
