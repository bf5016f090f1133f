#pragma once

#include "engine/scene/Object.h"
#include "engine/xr/HeadsetState.h"
#include "foundation/edition/BrandHandler.h"

namespace lumora {

/// Builds a controller in the player's look, with its moving parts and their labels. The laser starts at the parent's
/// origin.
void BuildControllerModel(Object& parent, Side hand, ControllerShape shape);

} // namespace lumora
