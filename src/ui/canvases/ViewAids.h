#pragma once

#include "xr/devices/CameraRig.h"

namespace lumora {

/// Adds helpers for looking around in a headset to the rig: turning by stick and hand, and recentring.
void BuildViewAids(const CameraRig& rig);

} // namespace lumora
