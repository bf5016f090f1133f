#pragma once

#include "engine/peers/NetworkManager.h"

namespace lumora {

/// When a guide presses A, everybody in the same place sees arrows to the point at which the guide points; pressing
/// again removes them. In a headset, arrows also lead to a medium that the guide has opened for everybody.
class GuiArrowsControl : public Component, public Singleton<GuiArrowsControl> {
public:
    struct FocusArrows {
        uint32_t fromPlayerId = 0;
        bool show = false;
        glm::vec3 focusPosition{0};
        /// The guide's tour and node.
        std::string tourNode;
        static auto Fields(auto& of) { return std::tie(of.fromPlayerId, of.show, of.focusPosition, of.tourNode); }
    };

    explicit GuiArrowsControl(NetworkManager& manager) : manager(manager) {}
    /// False while a headset's picture or another user's place hides the guide's own one, which nobody must be led to.
    /// Arrows can still be removed then.
    static bool CanToggle();
    /// See GUIArrows.
    void ToggleArrows(bool ahead = false);
    /// Sends the state of this device's arrows to everybody.
    void SendArrows(glm::vec3 direction, bool show);

    void Awake() override;
    void Update() override;

private:
    void Relay(const Connection& from, const FocusArrows& arrows);
    void Receive(const FocusArrows& arrows) const;
    void LeadToWhatIsOpen();

    NetworkManager& manager;
    std::optional<glm::vec3> openForAll;
};

} // namespace lumora
