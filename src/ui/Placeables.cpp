#include "ui/Placeables.h"

#include "foundation/edition/Placement.h"
#include "ui/canvases/Orientation.h"

namespace lumora {

void AddUiPlaceables() {

    Placement::Add<MatchRotation>("copies another object's place and direction");
    Placement::Add<MatchRotationAxis>("takes each angle from another object");
    Placement::Add<LookAtCameraUp>("faces the camera");
    Placement::Add<KeepNorth>("lies flat, its top to the world's front");
    Placement::Add<KeepItemHorizontal>("turns its back to the middle of the panorama");
    Placement::Add<RotationAnimation>("spins");
}

} // namespace lumora
