#pragma once

#include "engine/scene/Component.h"

namespace lumora {

/// The system's cursor is the mouse's reticle: always there, and a hand over what can be clicked.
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
