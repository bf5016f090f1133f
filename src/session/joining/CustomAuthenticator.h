#pragma once

#include "engine/peers/NetworkManager.h"

#include <map>

namespace lumora {

/// The station's check for devices that want to join: they must belong to its own project and have a recent version.
class CustomAuthenticator : public Component, public Singleton<CustomAuthenticator> {
public:
    struct AuthRequestMessage {
        std::string authUsername;
        std::optional<std::string> authPassword;
        std::string authProjectCode, authSerial;
        int authVersion = 0;
        bool reserved1 = false, reserved2 = false, authAutoJoin = true;

        static constexpr bool beforeJoin = true;
        static auto Fields(auto& of) {
            return std::tie(of.authUsername, of.authPassword, of.authProjectCode, of.authSerial, of.authVersion,
                            of.reserved1, of.reserved2, of.authAutoJoin);
        }
    };
    enum Code { Success = 200, WrongProject = 406, OldVersion = 426 };
    struct AuthResponseMessage {
        int code = 0;
        std::string message;

        static constexpr bool beforeJoin = true;
        static auto Fields(auto& of) { return std::tie(of.code, of.message); }
    };

    /// On the station: the requests of the present devices, by the number of their connection.
    static inline std::map<int, AuthRequestMessage> connectionAuthInfo;

    explicit CustomAuthenticator(NetworkManager& manager) : manager(manager) {}
    void Awake() override;
    /// On a player: call this once the station has been reached.
    void OnClientAuthenticate();

private:
    void OnAuthRequestMessage(Connection& connection, const AuthRequestMessage& request);
    void OnAuthResponseMessage(const AuthResponseMessage& response);
    void MakeWayFor(const Connection& connection, const std::string& serial);
    Routine DelayedDisconnect(int connection, double waitTime);

    NetworkManager& manager;
};

} // namespace lumora
