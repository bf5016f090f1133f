#pragma once

#include "engine/peers/NetworkManager.h"

namespace lumora {

/// The guided session's devices: who joins gets a user, and who leaves leaves nobody tied to them.
class CustomNetworkManager : public NetworkManager, public Singleton<CustomNetworkManager> {
public:
    /// The kinds of things that come and go with a session.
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
