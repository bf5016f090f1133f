#pragma once

#include "engine/base/Log.h"
#include "engine/net/UdpSocket.h"
#include "engine/scene/Component.h"

namespace lumora {

/// Sends the log to a developer's machine as it is written: a datagram for each line of any thread. The file
/// "remote_log.txt" in the program's own folder holds that machine's address, and on a second line its port.
class RemoteLogSender : public Component {
public:
    /// Does nothing unless LumoraConfig::enableRemoteLog is on.
    static void Build();
    void Awake() override;
    void OnDestroy() override;

    /// Cuts a text to the size of a datagram, between whole letters.
    static std::string Shortened(std::string text);

private:
    void HandleLog(const LogLine& line);
    void SendUDP(std::string text) { socket.Send(Shortened(std::move(text)), address, port); }

    std::string address;
    int port = 9999;
    UdpSocket socket;
    Subscription listening;
};

} // namespace lumora
