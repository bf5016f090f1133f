#pragma once

#include "engine/scene/Object.h"

namespace lumora {

/// Holds a phone upright until the splash is over, and on its side whenever its viewer is used.
class MarloStart : public Component {
public:
    void Start() override;
};

} // namespace lumora
