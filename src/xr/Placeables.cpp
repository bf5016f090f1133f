#include "xr/Placeables.h"

#include "foundation/edition/Placement.h"
#include "xr/controllers/ControllerAdjustment.h"
#include "xr/devices/HeadsetEvents.h"
#include "xr/devices/PlatformTransformer.h"
#include "xr/diagnostics/PoseDebugLogger.h"
#include "xr/diagnostics/XRLineVisualDebugger.h"
#include "xr/pointing/MouseMover.h"
#include "xr/pointing/ObjectChecker.h"
#include "xr/turning/PanoramaNorthAnchor.h"

namespace lumora {

void AddXrPlaceables() {
    Placement::Add<PanoramaNorthAnchor>("stays turned to the node's north");
    Placement::Add<MouseMover>("can be dragged about");
    Placement::Add<ObjectChecker>("shows by its colour what pointers do with it");
    Placement::Add<HeadsetEvents>("lets a camera draw on the screen while nobody wears the headset");
    Placement::Add<PlatformTransformer>("stands differently on each system");
    Placement::Add<ControllerAdjustment>("below a controller: corrects its place on some devices");
    Placement::Add<PoseDebugLogger>("writes the poses of head and controllers to the log");
    Placement::Add<XRLineVisualDebugger>("on a controller: writes what its laser meets to a file");
}

} // namespace lumora
