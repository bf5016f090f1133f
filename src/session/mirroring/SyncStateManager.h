#pragma once

#include "engine/peers/NetworkManager.h"
#include "session/mirroring/StateKinds.h"

namespace lumora {

class PlayerScript;

/// Makes the station show what the user whom it views has open. Clicks alone would not do: most of it has opened before
/// the station came. So the station begins with nothing open and asks for the state of marks, elements, the tour's
/// interface and the quiz, and then repeats the clicks. In the same way, users who join while a guide's clicks are
/// repeated get what those have opened before.
class SyncStateManager : public Component, public Singleton<SyncStateManager> {
public:
    /// One thing's state. `stateType` is the type of a component, and `stateString` is JSON that only this type reads.
    /// Older devices ignore types that they don't know.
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
    /// Whether an answer has yet to come: it will hold whatever that user does until then.
    bool IsAwaitingState() const;

    /// Call this before another user is viewed: this user's own quiz, variables and panels come back with TakeBack.
    void PutAside();
    /// Closes what the last viewed user had open here.
    void Clear();
    void TakeBack();

    /// Call this on the station for a user who has just been tied to a guide: what is open for all opens there too,
    /// once the user is in this place.
    void Welcome(PlayerScript& newcomer) { StartRoutine(ShowWhatIsOpen(newcomer)); }

    void Awake() override;

private:
    Routine SendLocalState();
    Routine ShowWhatIsOpen(Ref<PlayerScript> newcomer);
    /// From the station to `newcomer`, or to the station from the user whom it views, with the quiz.
    void SendState(const Connection* newcomer) const;
    void Send(const Connection* newcomer, const ThingState& state) const;
    void Apply(const Connection& from, const StateMessage& message);
    void CatchUp(const StateMessage& message);
    void Show(const StateMessage& message);

    NetworkManager& manager;
    RoutineHandle answering;
    TourBeginning beginning;
    /// What was open in the own user's place, and the tour to which that belongs.
    std::vector<ThingState> own;
    Address ownTour;
    std::optional<double> asked;
};

} // namespace lumora
