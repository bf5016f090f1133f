#pragma once

#include "engine/ui/Graphic.h"

namespace lumora {

class PanelCanvas;

/// Shows the score of a user who does a quiz alone, and the time that is left.
class OfflinePlayer : public Component, public Singleton<OfflinePlayer> {
public:
    void Awake() override;
    void Update() override;

    /// Decides whether the plate shows. Called after each node, and when a guided session begins or ends.
    void OfflinePlayerCheck();

private:
    void BuildPanel();
    glm::vec2 PlaceOnScreen(const Rectangle& plate);
    void Arrange();

    Ref<PanelCanvas> canvas;
    Ref<CanvasGroup> playerOfflinePanel;
    Ref<Label> playerScore, timeLeft;
    double nextLookAtSkin = 0;
};

} // namespace lumora
