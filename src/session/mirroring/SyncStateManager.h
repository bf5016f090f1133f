#pragma once

#include "engine/peers/NetworkManager.h"

namespace lumora {

class PlayerScript;

/// When the station has opened the node of the user whom it views, it asks for the state there: open marks, hidden
/// elements, the points in the quiz.
class SyncStateManager : public Component, public Singleton<SyncStateManager> {
public:
    struct StateMessage {
        uint32_t fromPlayerId = 0;
        std::string playerName, objectName, stateType, stateString;
        static auto Fields(auto& of) {
            return std::tie(of.fromPlayerId, of.playerName, of.objectName, of.stateType, of.stateString);
        }
    };

    explicit SyncStateManager(NetworkManager& manager) : manager(manager) {}
    Ref<PlayerScript> localPlayer;
    /// Asks the player for its state. Only the station does so.
    void RequestStateFromPlayer(const PlayerScript& player);

    void Awake() override;

private:
    Routine SendLocalState();
    void Send(const Component& component, std::string state) const;
    void Apply(const Connection& from, const StateMessage& message) const;

    NetworkManager& manager;
    RoutineHandle answering;
};

} // namespace lumora
