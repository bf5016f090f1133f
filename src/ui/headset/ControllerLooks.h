#pragma once

#include "engine/scene/Object.h"
#include "engine/xr/HeadsetState.h"
#include "foundation/edition/BrandHandler.h"

namespace lumora {

/// A controller in the house's look, with its moving parts and their labels. The laser leaves the parent's origin.
void BuildControllerModel(Object& parent, Side hand, ControllerShape shape);

} // namespace lumora
