#pragma once

#include "engine/peers/NetworkManager.h"

namespace lumora {

/// A guide presses A, and everybody in the same place sees arrows that lead to what the guide points at; again, and
/// they go. In a headset they also lead to what the guide has opened for everybody.
class GuiArrowsControl : public Component, public Singleton<GuiArrowsControl> {
public:
    struct FocusArrows {
        uint32_t fromPlayerId = 0;
        bool show = false;
        glm::vec3 focusPosition{0};
        /// Tour and node of the guide.
        std::string tourNode;
        static auto Fields(auto& of) { return std::tie(of.fromPlayerId, of.show, of.focusPosition, of.tourNode); }
    };

    explicit GuiArrowsControl(NetworkManager& manager) : manager(manager) {}
    /// See GUIArrows.
    void ToggleArrows(bool ahead = false);
    /// To everybody, as this device shows or hides its own.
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
