#include "xr/Placeables.h"

#include "foundation/edition/Placement.h"
#include "xr/pointing/MouseMover.h"
#include "xr/pointing/ObjectChecker.h"
#include "xr/turning/PanoramaNorthAnchor.h"

namespace lumora {

void AddXrPlaceables() {
    Placement::Add<PanoramaNorthAnchor>("stays turned to the node's north");
    Placement::Add<MouseMover>("can be dragged about");
    Placement::Add<ObjectChecker>("shows by its colour what pointers do with it");
}

} // namespace lumora
