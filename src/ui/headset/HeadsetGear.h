#pragma once

#include "xr/devices/CameraRig.h"

namespace lumora {

/// Sees to all that only the headset's view shows: the models of controllers, the hands, the panel on the controller,
/// and what lies over a phone's two pictures. None of it is made before it is needed. After the pointers.
void BuildHeadsetGear(const CameraRig& rig);

} // namespace lumora
