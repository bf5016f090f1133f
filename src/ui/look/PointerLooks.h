#pragma once

#include "xr/devices/CameraRig.h"

namespace lumora {

/// Makes everything that the viewer points with, in the house's look: reticles and lasers.
void BuildPointers(const CameraRig& rig);

} // namespace lumora
