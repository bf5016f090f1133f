#pragma once

#include "engine/ui/ScrollView.h"

namespace lumora {

/// The stick scrolls the list or the text that the laser is on, as a wheel would.
class StickScrolling : public Component {
public:
    void Update() override;
    /// Null where the laser is on nothing that scrolls.
    static ScrollView* Target();
};

} // namespace lumora
