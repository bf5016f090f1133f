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

    /// Before a player asks to join, when the project code is not public: the station shows that it knows the code, and
    /// asks the player for the same.
    struct StationQuestion {
        std::string number;

        static constexpr bool beforeJoin = true;
        static auto Fields(auto& of) { return std::tie(of.number); }
    };
    struct StationAnswer {
        std::string proof, number;

        static constexpr bool beforeJoin = true;
        static auto Fields(auto& of) { return std::tie(of.proof, of.number); }
    };

    /// On the station: the requests of the present devices, by the number of their connection.
    static inline std::map<int, AuthRequestMessage> connectionAuthInfo;
    /// On the station: its questions to the present devices, in the same way.
    static inline std::map<int, std::string> questions;

    explicit CustomAuthenticator(NetworkManager& manager) : manager(manager) {}
    void Awake() override;
    /// On a player: call this once the station has been reached.
    void OnClientAuthenticate();
    /// The name by which the others know this device's user.
    static std::string OwnName(bool atStation);
    /// On the station: forgets a device that has gone.
    static void Forget(const Connection& connection);

private:
    void AskToJoin(std::string code);
    void OnStationQuestion(const Connection& connection, const StationQuestion& question);
    void OnStationAnswer(const StationAnswer& answer);
    void OnAuthRequestMessage(Connection& connection, const AuthRequestMessage& request);
    void OnAuthResponseMessage(const AuthResponseMessage& response);
    bool KnowsCode(const Connection& connection, const std::string& shown) const;
    void MakeWayFor(const Connection& connection, const std::string& serial);
    Routine DelayedDisconnect(int connection, double waitTime);

    NetworkManager& manager;
    /// The player's question to the station, until it is answered.
    std::string question;
};

} // namespace lumora
