#pragma once

#include "engine/net/TcpSocket.h"
#include "engine/net/UdpSocket.h"
#include "streaming/transport/VelaNetworkManager.h"
#include "support/TestWorld.h"

#include <gtest/gtest.h>

namespace lumora {

/// A free port that is followed by another one.
inline int FreePairOfPorts() {
    for (;;) {
        UdpSocket first;
        TcpSocket second;
        if (first.Open() && second.Listen(first.Port() + 1)) return first.Port();
    }
}

/// A connection with the server and the client in one world.
struct BothEnds {
    explicit BothEnds(TestWorld& world) {
        int port = FreePairOfPorts();
        server.serverSettings.serverListenPort = client.serverSettings.serverListenPort = port;
        server.clientSettings.clientListenPort = client.clientSettings.clientListenPort = FreePairOfPorts();
        client.clientSettings.autoNetworkDiscovery = false;
        client.clientSettings.serverIP = "127.0.0.1";
        server.gate.SetOpen(true);
        server.InitAsServer();
        client.InitAsClient();
        EXPECT_TRUE(world.StepUntil(
            [&] { return client.clientSettings.isConnected && server.serverSettings.connectionCount == 1; }));
    }
    /// This end does not register itself, so the rest of the world uses the client.
    struct OtherEnd : VelaNetworkManager {
        void Awake() override {}
    };
    OtherEnd& server = Object::Create("Server").Add<OtherEnd>();
    VelaNetworkManager& client = Object::Create("Client").Add<VelaNetworkManager>();
};

} // namespace lumora
