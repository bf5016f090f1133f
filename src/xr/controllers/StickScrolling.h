#pragma once

#include "engine/ui/ScrollView.h"

namespace lumora {

/// Scrolls the list or the text under the laser with the stick, as a wheel would.
class StickScrolling : public Component {
public:
    void Update() override;
    /// The view under the laser; null when nothing there scrolls.
    static ScrollView* Target();
};

} // namespace lumora
