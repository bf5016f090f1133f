#pragma once

#include "xr/devices/CameraRig.h"

namespace lumora {

/// Makes the viewer's pointers, in the player's look: reticles and lasers.
void BuildPointers(const CameraRig& rig);

} // namespace lumora
