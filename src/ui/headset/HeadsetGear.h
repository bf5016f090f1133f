#pragma once

#include "xr/devices/CameraRig.h"

namespace lumora {

/// Makes everything that only the headset's view shows: the models of controllers, the hands, the panel on the
/// controller, and the signs over a phone's two pictures. Nothing is made before it is needed. Call this after the
/// pointers are made.
void BuildHeadsetGear(const CameraRig& rig);

} // namespace lumora
