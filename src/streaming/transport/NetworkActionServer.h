#pragma once

#include "engine/base/Event.h"
#include "engine/net/TcpSocket.h"
#include "engine/net/UdpSocket.h"
#include "engine/scene/Component.h"
#include "foundation/edition/SettingsClass.h"

#include <deque>
#include <string>
#include <vector>

namespace lumora {

/// A small channel for commands: devices send them here, and every connected device gets all of them. Commands arrive
/// as datagrams at one port, and are sent over connections at the next one. Only connected devices may send commands.
class NetworkActionServer : public Component, public SettingsClass {
public:
    using SettingsClass::SettingsClass;

    SETTING(int, serverListenPort, 2389, "for commands; devices connect to the port after it");

    /// To all that are connected.
    void AddCmd(std::string_view text);
    void AddCmdBytes(std::string_view bytes);
    int ConnectionCount() const { return int(clients.size()); }

    /// What a device has sent.
    Event<const std::string&> onReceivedStringDataEvent, onReceivedByteDataEvent;

    void OnEnable() override;
    void Start() override;
    void Update() override;
    void OnDisable() override;

private:
    struct Client {
        std::unique_ptr<TcpSocket> connection;
        /// The device has sent its greeting, which all connections need.
        bool greeted = false;
        double since = 0;
    };
    Routine Open();
    void AcceptClients();
    void Read(const UdpSocket::Datagram& datagram);
    void SendMessages();

    UdpSocket commands;
    TcpSocket listener;
    std::vector<Client> clients;
    std::deque<std::string> messages;
    double lastMessage = 0;
    RoutineHandle opening;
};

} // namespace lumora
