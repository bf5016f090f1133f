#pragma once

#include "engine/xr/Headset.h"

namespace lumora {

/// A headset that a test moves.
class ScriptedHeadset : public HeadsetDevice {
public:
    /// The state that the headset reports from the next frame on.
    HeadsetState next;
    /// Whether the start fails.
    bool broken = false;
    /// Whether it has screens of its own, and so can be put down.
    bool hasScreens = false;

    std::string Name() const override { return "Simulated headset"; }
    Pending<bool> Start() override { return Pending<bool>::Of(!broken); }
    void Stop() override {}
    HeadsetState Read() override { return next; }
    bool HasScreens() const override { return hasScreens; }

    void Recentre() override {
        if (!next.head) return;
        next.centrings++;
        // Recentring does not move the floor.
        glm::vec3 middle = next.head->position * glm::vec3(1, 0, 1);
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
};

} // namespace lumora
