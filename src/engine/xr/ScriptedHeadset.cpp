/*
 * Recentres by rewriting the scripted poses themselves, so the next Read already returns them as
 * seen from the new middle.
 */
#include "engine/xr/ScriptedHeadset.h"

namespace lumora {

void ScriptedHeadset::Recentre() {
    if (!next.head) return;
    // Recentring does not move the floor.
    glm::vec3 middle = next.head->position * glm::vec3(1, 0, 1);
    // Only the turn about the vertical axis is undone. A head at (2, 1.7, 3) ends at (0, 1.7, 0).
    // Both values are taken before the head itself moves.
    glm::quat back = Euler(0, -EulerAngles(next.head->rotation).y, 0);
    auto move = [&](std::optional<Pose>& pose) {
        if (pose) pose = Pose{back * (pose->position - middle), back * pose->rotation};
    };
    move(next.head);
    for (Side side : bothSides) {
        if (auto& controller = next.controllers[side]) {
            move(controller->grip);
            move(controller->aim);
        }
        if (auto& hand = next.hands[side]) {
            move(hand->aim);
            for (auto& joint : hand->joints) move(joint);
        }
    }
}

} // namespace lumora
