#pragma once

#include "engine/base/Event.h"
#include "engine/net/UdpSocket.h"
#include "engine/scene/Component.h"
#include "foundation/edition/SettingsClass.h"

#include <string>

namespace lumora {

/// Lets a device find another one without knowing its address: it asks everybody in the local network, and the other
/// one answers with its port.
class NetworkDiscovery : public Component, public SettingsClass {
public:
    using SettingsClass::SettingsClass;
    enum class NetworkType { Server, Client };

    SETTING(NetworkType, type, NetworkType::Server, "Server answers, Client asks");
    SETTING(int, port, 2222, "for questions");
    SETTING(int, streamingPort, 0, "what a server answers; 0: the port of a NetworkActionServer on its object");
    SETTING(float, frequency, 0.5f, "seconds from one question to the next");
    SETTING(bool, stopAfterFoundIP, false, "a client asks no more once it has an answer");
    SETTING(std::string, broadcastAddress, "255.255.255.255", "whom a client asks");

    /// Raised on a client with the server's port.
    Event<int> getStreamingServerPortEvent;
    Event<const std::string&> getServerIPEvent;
    /// Raised on a server with the address of the device that has asked.
    Event<const std::string&> getClientIPEvent;

    void OnEnable() override;
    void Update() override;
    void OnDisable() override;

private:
    Routine Open();
    void Answer(const UdpSocket::Datagram& question);
    void TakeAnswer(const UdpSocket::Datagram& answer);

    UdpSocket socket;
    bool isStreaming = false;
    double lastQuestion = 0;
    RoutineHandle opening;
};

} // namespace lumora
