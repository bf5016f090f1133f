#pragma once

#include "engine/base/Event.h"
#include "engine/net/TcpSocket.h"
#include "engine/net/UdpSocket.h"
#include "engine/scene/Component.h"
#include "foundation/edition/SettingsClass.h"

#include <string>

namespace lumora {

/// Sends commands to a NetworkActionServer, and receives those that it sends to everybody. It reconnects by itself.
class NetworkActionClient : public Component, public SettingsClass {
public:
    using SettingsClass::SettingsClass;

    SETTING(std::string, IP, "", "the server's address; empty: the one that a NetworkDiscovery on its object finds");
    SETTING(int, serverListenPort, 2389, "the server's port for commands");
    SETTING(float, timeoutSeconds, 5, "a server that is silent for so long is gone");

    void SetServer(const std::string& address, int port);
    bool IsConnected() const { return isConnected; }
    /// Only while connected.
    void RpcSend(std::string_view text) { Send('\1', text); }
    void RpcSendBytes(std::string_view bytes) { Send('\0', bytes); }

    Event<> onConnectedEvent, onDisconnectedEvent;
    Event<const std::string&> onReceivedStringDataEvent, onReceivedByteDataEvent;

    void OnEnable() override { commands.Open(); }
    void Start() override;
    void Update() override;
    void OnDisable() override;

private:
    void Send(char kind, std::string_view payload);
    void Connect();
    void Disconnect();
    void TakeFrames();
    void Hear(const std::string& text);
    void SetConnected(bool on);

    UdpSocket commands;
    TcpSocket connection;
    std::string received;
    bool isConnected = false, greeted = false;
    double lastReceived = 0;
};

} // namespace lumora
