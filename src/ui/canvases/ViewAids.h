#pragma once

#include "xr/devices/CameraRig.h"

namespace lumora {

/// Gives the rig what helps a viewer in a headset to look around: turning by stick and hand, and recentring.
void BuildViewAids(const CameraRig& rig);

} // namespace lumora
