#pragma once

#include "engine/scene/Component.h"

namespace lumora {

/// Uses the system's cursor as the mouse's reticle: always visible, and a hand over clickable things.
class MouseCursorVisibility : public Component {
public:
    void LateUpdate() override;
    void OnDisable() override { Show(false); }

    bool ShowsHand() const { return hand; }

private:
    void Show(bool pointing);
    bool hand = false;
};

} // namespace lumora
