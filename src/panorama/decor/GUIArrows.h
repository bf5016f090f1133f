#pragma once

#include "engine/scene/Object.h"

namespace lumora {

/// Where a guide wants everybody to look: rings spread from there, and arrows lead to them.
class GUIArrows : public Component, public Singleton<GUIArrows> {
public:
    void Awake() override;
    /// With `send`, the session tells the other devices.
    void Show(glm::vec3 direction, bool send);
    void Hide(bool send);
    /// Towards the mouse on a flat screen, else where the guide points or looks. Who presses a button points at that
    /// button: `ahead` leads to the middle of the view.
    void ToggleArrows(bool ahead = false);
    bool AreShown() const { return bool(focusObject); }

private:
    Ref<Object> focusObject;
};

} // namespace lumora
