#include "ui/Placeables.h"

#include "foundation/edition/Placement.h"
#include "ui/canvases/CanvasPulse.h"
#include "ui/canvases/HeadFollowers.h"
#include "ui/canvases/Orientation.h"
#include "ui/canvases/PanelTurning.h"
#include "ui/widgets/ScrollHelpers.h"

namespace lumora {

void AddUiPlaceables() {
    Placement::Add<MatchRotation>("copies another object's place and direction");
    Placement::Add<MatchRotationAxis>("takes each angle from another object");
    Placement::Add<LookAtCameraUp>("faces the camera");
    Placement::Add<KeepNorth>("lies flat, its top to the world's front");
    Placement::Add<KeepItemHorizontal>("turns its back to the middle of the panorama");
    Placement::Add<RotationAnimation>("spins");
    Placement::Add<AlignCanvasHud>("stays before the eyes");
    Placement::Add<FollowInterval>("turns with the view");
    Placement::Add<PanTiltPlace>("stands at a pan, a tilt and a distance");
    Placement::Add<CanvasPulse>("swells from faint to opaque and back");
    Placement::Add<DragToRotate>("dragging on it turns an object");
    Placement::Add<PanelRotator>("fans its children out around one of them");
    Placement::Add<DragThresholdUtil>("fits the length of a drag to the screen and the headset");
    Placement::Add<DragAroundZero>("writes presses to the log");
    Placement::Add<ScrollButton>("beside a button: scrolls while it is pressed");
    Placement::Add<ScrollBarGaze>("beside a scroll bar: looking at it scrolls");
    Placement::Add<ScrollWatcher>("beside a scroll view: those who watch this device see it scroll");
}

} // namespace lumora
