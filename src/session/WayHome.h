#pragma once

#include "engine/scene/Component.h"
#include "state/tour/TourState.h"

namespace lumora {

/// The way back to the own place of this device's user, after the device has shown another user's view. Until the user
/// is back, the session hears nothing of where the device is: watching is no leading.
class WayHome : public Component {
public:
    /// Notes the present place, unless the user is away already.
    void Leave();
    void Return();
    bool IsAway() const { return away; }
    const Address& OwnTour() const { return away ? place.tour : TourState::tour; }
    /// As it was when the user left.
    float OwnViewAngle() const { return place.viewAngle; }

private:
    Routine GoBack();
    void OpenPlace() const;

    struct Place {
        /// As it is fetched: the tour may lie outside the folders where the other devices look for it.
        Address tour;
        TourType type = TourType::Storage;
        std::string node, pan;
        /// The page of the menu; empty when the user was in the tour.
        std::string page;
        glm::quat look{1, 0, 0, 0};
        float viewAngle = 0;
        std::unordered_map<std::string, std::set<int>> visited;
        std::set<std::string> nodesVisited;
        std::vector<std::string> nodesVisitOrder;
    };
    Place place;
    bool away = false;
    RoutineHandle returning;
};

} // namespace lumora
