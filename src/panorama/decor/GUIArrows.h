#pragma once

#include "engine/scene/Object.h"

namespace lumora {

/// Shows where a guide wants everybody to look: rings spread there, and arrows lead to them.
class GUIArrows : public Component, public Singleton<GUIArrows> {
public:
    void Awake() override;
    void Update() override;
    /// With `send`, the arrows also show on the other devices of the session.
    void Show(glm::vec3 direction, bool send);
    void Hide(bool send);
    /// Shows or hides the arrows. They lead to the mouse on a flat screen, else to where the guide points or looks. A
    /// guide who presses a button points at that button, so `ahead` is used then: it means the middle of the view or,
    /// for a panel in the hand, the place that the guide looked at before.
    void ToggleArrows(bool ahead = false);
    bool AreShown() const { return bool(focusObject); }

private:
    static bool LooksAtHand(const Object& eyes);

    Ref<Object> focusObject;
    /// Where the viewer looked when the head was last still, except at a panel in the hand.
    glm::vec3 view{0};
    double viewSince = 0;
    std::optional<glm::vec3> lookedAt;
};

} // namespace lumora
