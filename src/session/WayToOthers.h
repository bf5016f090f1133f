#pragma once

#include "engine/base/Files.h"
#include "session/PlayerScript.h"

namespace lumora {

/// Tells the session where this device's user is, and brings the device to the place of another one: of the guide who
/// is followed, or of the user who is watched.
class WayToOthers : public Component, public Singleton<WayToOthers> {
public:
    /// Tells the session where this user is now. Those who are led do so when the place stands.
    void UpdatePlayerPano(std::string_view tourXml, std::string_view nodeId, std::string_view targetPan);
    /// This user's place, even if the session does not know it yet.
    const TourNodePan& OwnPlace() const { return ownPlace; }
    /// Call this when this user has watched another one, and is in the own place again.
    void BeBack();

    /// Call this when somebody begins to lead this device, or has then opened a tour: it is worth a try even if it has
    /// failed here before.
    void ForgetFailure() { failedTour.clear(); }
    void MatchPano(PlayerScript& user);
    /// Puts an end to the search for the tour of another user, and to the wait for its package.
    void CallOffSearch() { awaitingTour.Stop(); }
    void MatchMenu(PlayerScript& user);
    /// The page of the menu that this user looks at, as other devices are told; empty in a tour.
    static std::string OwnMenuPage();
    static void ShowMenuPage(const std::string& page);

    void Awake() override;

private:
    /// Of two devices, each may have the tour in another folder. Visitors call it as their guide does, so that places
    /// can be compared.
    std::string NameForOthers(std::string_view tourXml) const;
    void TellPlace();
    Routine GoTo(Ref<PlayerScript> user);
    void OpenPlaceOf(PlayerScript& user, const std::string& address);
    static void ShowPageOf(const PlayerScript& user);
    static void StayHere(const PlayerScript& user);
    void CatchUp();

    TourNodePan ownPlace;
    /// The tour to which another user has led this device: what it is called there, and its address here.
    struct {
        std::string name, address;
    } ledTo;
    bool placeIsNews = false;
    /// The address of a tour that did not open on this device: its other nodes are not tried.
    std::string failedTour;
    /// The address of a tour that is not on this device, as whoever is led has been told.
    std::string missingTour;
    bool tourCameLate = false;
    RoutineHandle awaitingTour;
};

} // namespace lumora
