#include "services/Placeables.h"

#include "foundation/edition/Placement.h"
#include "services/diagnostics/HotspotAlignmentMonitor.h"
#include "services/diagnostics/ObjectWatchers.h"
#include "services/diagnostics/SceneExports.h"
#include "services/diagnostics/SmallProbes.h"
#include "services/diagnostics/ViewBlockerReport.h"

namespace lumora {

void AddServicePlaceables() {
    Placement::Add<DebugActive>("tells the log when an object is switched on or off");
    Placement::Add<DebugTextPanel>("shows where the controllers' sticks stand");
    Placement::Add<DebugTransforms>("shows where objects stand");
    Placement::Add<DebugTree>("writes the objects below one to a file");
    Placement::Add<Permutations>("writes the orders of ten numbers to a file");
    Placement::Add<HotspotAlignmentMonitor>("tells the log where a hotspot and the eyes stand");
    Placement::Add<ViewBlockerReport>("finds what hides the view");
    Placement::Add<RotationLogger>("tells the log when its object turns");
    Placement::Add<TextFPSCounter>("shows the frames in a second");
    Placement::Add<AudioLevelMeter>(
        "plays its object's sound at several volumes, and measures how loud all is that is heard");
}

} // namespace lumora
