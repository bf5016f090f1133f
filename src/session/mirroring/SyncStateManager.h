#pragma once

#include "engine/peers/NetworkManager.h"
#include "foundation/values/TimeTexts.h"
#include "session/mirroring/StateKinds.h"

namespace lumora {

class PlayerScript;

/// Makes the station show what the user whom it views has open. Clicks alone would not do: most of it has opened before
/// the station came. So the station begins with nothing open and asks for the state of marks, elements, the tour's
/// interface and the quiz, and then repeats the clicks. In the same way, users who are led from now on get what their
/// guide has open already.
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

    /// From a guide who is not at the station, to the station: for a user whom that guide leads.
    struct LeadersState {
        uint32_t forPlayerId = 0;
        StateMessage state;
        static auto Fields(auto& of) { return std::tie(of.forPlayerId, of.state); }
    };

    explicit SyncStateManager(NetworkManager& manager) : manager(manager) {}
    Ref<PlayerScript> localPlayer;
    void Awake() override;

    // On the station.
    /// Asks the player for its state.
    void RequestStateFromPlayer(const PlayerScript& player);
    /// Whether an answer has yet to come: it will hold whatever that user does until then.
    bool IsAwaitingState() const;

    /// Call this before another user is viewed: this user's own quiz, variables and panels come back with TakeBack.
    void PutAside();
    /// Closes what the last viewed user had open here.
    void Clear();
    void TakeBack();

    /// Call this for a user who has just been tied to a guide: what that guide has open opens there too, once the user
    /// is in the same place. The user keeps the own answers.
    void Welcome(PlayerScript& user);
    /// Call this when a guide begins the open tour anew for all: those whom the guide leads, and who are away, do so
    /// when they come back.
    void NoteNewBeginning(const PlayerScript& guide);

    // On the device of a user who is led.
    /// Whether what the guide has open has come before the place in which it belongs.
    bool HoldsStates() const { return !early.empty(); }
    /// Whether the first place of the open tour has yet to stand: what its interface shows then is its beginning.
    bool AwaitsBeginning() const { return tourIsNew; }

    // On the device whose state is asked for.
    /// Tells the station whether this user, whom it views, reads the report of a quiz.
    void TellWhetherReading(bool reads) const;

private:
    using Send = std::function<void(const StateMessage&)>;
    NetworkManager& manager;
    TourBeginning beginning;

    // On the station.
    void Apply(const Connection& from, const StateMessage& message);
    void Show(const StateMessage& message);
    void ViewLocked(PlayerScript& user);
    Routine ViewAnew(Ref<PlayerScript> user);
    bool IsWithLeader(const PlayerScript& user) const;
    Routine ShowWhatIsOpen(Ref<PlayerScript> user);
    void HandOn(const Connection& from, const LeadersState& leaders);
    void SendToLed(const PlayerScript& user, StateMessage message) const;

    /// What was open in the own user's place, and the tour to which that belongs.
    std::vector<ThingState> own;
    Address ownTour;
    std::optional<double> asked;
    /// What was last sent to users who are led, and the frame in which it was written.
    std::vector<ThingState> forLed;
    long writtenForLed = -1;
    /// For each user who has been tied, by the user's number.
    std::map<uint32_t, RoutineHandle> welcomes;
    RoutineHandle viewingAnew;
    /// The guide who leads a device, or has led it before it dropped out, and since when.
    struct Lead {
        std::string guide;
        double since = 0;
    };
    /// By the led devices. The guide's device counts: whoever comes back has a new number.
    std::map<std::string, Lead> leads;
    /// When a guide has last begun a tour anew for all: by the guide's device and the tour's shared address.
    std::map<std::pair<std::string, std::string>, double> newBeginnings;
    bool tourIsNew = false;

    // On the device of a user who is led.
    void CatchUp(const StateMessage& message);
    void ShowEarlyOnes();
    void CloseAll(const std::string& exceptQuestion);

    /// What a guide has open in the place that this device is still loading.
    std::vector<StateMessage> early;
    std::string earlyPlace;
    /// When the guide's class has begun the tour anew.
    std::optional<WallTime> classBegan;

    // On the device whose state is asked for.
    void Answer(const StateMessage& request);
    Routine SendLocalState(StateReader reader, Send send);
    void SendState(StateReader reader, const Send& send);

    RoutineHandle answering;
};

} // namespace lumora
