#pragma once

#include "engine/peers/NetworkManager.h"

namespace lumora {

/// The guided session's devices. Makes a user for each device that joins, and frees the others when one leaves.
class CustomNetworkManager : public NetworkManager, public Singleton<CustomNetworkManager> {
public:
    /// The kinds of components that are made during a session.
    enum Kind : uint8_t { User };

    void Awake() override;

    void OnStartServer() override;
    void OnStopServer() override;
    void OnServerDisconnect(Connection& connection) override;
    void OnClientAuthenticate() override;
    void OnClientConnect() override;
    void OnClientDisconnect() override;
    void OnStopClient() override;
};

} // namespace lumora
