#pragma once

#include "engine/scene/Object.h"

namespace lumora {

/// Keeps a phone upright until the splash is over, and in landscape while its viewer is used.
class MarloStart : public Component {
public:
    void Start() override;
};

} // namespace lumora
