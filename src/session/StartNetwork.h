#pragma once

#include "engine/base/Event.h"
#include "engine/scene/Component.h"

#include <string>
#include <string_view>

namespace lumora {

/// Begins and ends this device's part in a guided session: the guide's station is its server, all others look for one.
class StartNetwork : public Component, public Singleton<StartNetwork> {
public:
    // The guide's station.
    /// Port 0: the user's preference.
    void StartServer(int port = 0);
    void StopServer();

    // All others.
    /// An empty address: the station that was found, or the one that the user has typed.
    void ConnectToServer(std::string_view address = {});
    /// And stays away until ConnectToServer is called again.
    void DisconnectFromServer();
    /// The address as it is used, "kcp://192.168.1.20:7777"; empty for one that is none.
    static std::string ValidateAddress(std::string_view address);

    bool ClientIsConnected() const { return clientIsConnected; }
    /// What there is to say about it, in the user's language.
    const std::string& StatusText() const { return statusText; }
    const std::string& ServerStatusText() const { return serverStatusText; }
    /// One of the two has changed, or what can be started and stopped.
    static inline Event<> onStatusChanged;

    static inline Event<> onConnected, onDisconnected;

    void Awake() override { Claim(*this); }

private:
    bool clientIsConnected = false;
    std::string statusText, serverStatusText;
};

} // namespace lumora
