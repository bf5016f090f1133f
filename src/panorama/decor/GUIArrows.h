#pragma once

#include "engine/scene/Object.h"

namespace lumora {

/// Where a guide wants everybody to look: rings spread from there, and arrows lead to them.
class GUIArrows : public Component, public Singleton<GUIArrows> {
public:
    void Awake() override;
    void Update() override;
    /// With `send`, the session tells the other devices.
    void Show(glm::vec3 direction, bool send);
    void Hide(bool send);
    /// Towards the mouse on a flat screen, else where the guide points or looks. Who presses a button points at that
    /// button: `ahead` leads to the middle of the view, and from a panel in the hand to what was looked at before.
    void ToggleArrows(bool ahead = false);
    bool AreShown() const { return bool(focusObject); }

private:
    static bool LooksAtHand(const Object& eyes);

    Ref<Object> focusObject;
    /// Where the viewer looks for as long as his head is still, and where it was still last, other than at his hand.
    glm::vec3 view{0};
    double viewSince = 0;
    std::optional<glm::vec3> lookedAt;
};

} // namespace lumora
