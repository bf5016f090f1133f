#pragma once

#include "engine/ui/Canvas.h"

namespace lumora {

/// How large things on a flat screen are, on the kind of device that the program is made for.
class CanvasManager {
public:
    /// So many units fill the screen; more make everything smaller.
    static glm::vec2 GetBrandScreenReference();
};

} // namespace lumora
