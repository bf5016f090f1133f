#pragma once

#include "engine/ui/Canvas.h"

namespace lumora {

/// The size of things on a flat screen, for the kind of device for which the program is made.
class CanvasManager {
public:
    /// The number of units that fill the screen; more units make everything smaller.
    static glm::vec2 GetBrandScreenReference();
};

} // namespace lumora
