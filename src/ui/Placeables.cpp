/*
 * Fills the Placement table with the interface's components, one Placement::Add call for each. The
 * component's type is the template argument, so its header has to be included above, and the only
 * other thing given is a phrase that says what it does. Nothing is created here: the call adds
 * entries, and the components themselves do their work once they sit on an object. The phrases
 * take that object as their subject, and openings such as "beside a text" or "on a canvas" tell
 * what else the object needs.
 */
#include "ui/Placeables.h"

#include "foundation/edition/Placement.h"
#include "ui/canvases/CanvasPulse.h"
#include "ui/canvases/DynamicCanvasScaler.h"
#include "ui/canvases/HeadFollowers.h"
#include "ui/canvases/Orientation.h"
#include "ui/canvases/PanelTurning.h"
#include "ui/canvases/ScreenCanvas.h"
#include "ui/switches/ItemLooks.h"
#include "ui/switches/PopupText.h"
#include "ui/switches/SceneSwitches.h"
#include "ui/switches/VisibleCondition.h"
#include "ui/web/WebViewHandler.h"
#include "ui/widgets/MeshButtonDefault.h"
#include "ui/widgets/PreferenceWidgets.h"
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
    Placement::Add<PanTiltDistance>("stands at a pan, a tilt and a distance");
    // This one needs nothing beside it, since it adds a CanvasGroup where there is none. Its
    // opacity runs evenly between 0.3 and 1: at speed 1, half a second into a swell gives 0.3 +
    // 0.7 * 0.5 = 0.65.
    Placement::Add<CanvasPulse>("swells from faint to opaque and back");
    Placement::Add<DragToRotate>("dragging on it turns an object");
    Placement::Add<PanelRotator>("fans its children out around one of them");
    Placement::Add<DragThresholdUtil>("fits the length of a drag to the screen and the headset");
    Placement::Add<DragAroundZero>("writes presses to the log");
    Placement::Add<WebViewHandler>("a panel for a web page that belongs to a dialog");
    // "Such a panel" leans on the phrase of WebViewHandler just before, so keep the two entries
    // together and in this order.
    Placement::Add<HyperlinkAuto>("beside a text: its links open in such a panel");
    Placement::Add<ScrollButton>("beside a button: scrolls while it is pressed");
    Placement::Add<ScrollBarGaze>("beside a scroll bar: looking at it scrolls");
    Placement::Add<ScrollWatcher>("beside a scroll view: those who watch this device see it scroll");
    // The canvas has to be on the same object: without one the component logs an error when it
    // starts.
    Placement::Add<DynamicCanvasScaler>("on a canvas: the user chooses how large it is drawn");
    Placement::Add<ScreenCanvas>("on a canvas: it is for flat screens, and parts of it for the menu");
    Placement::Add<PopupText>("a button explains itself in a box");
    // This phrase too makes sense only straight after that of PopupText.
    Placement::Add<PopupTextObject>("that box");
    Placement::Add<ColorChanger>("colours and enlarges under the pointer");
    Placement::Add<AutoResizeItem>("is as high as its text");
    Placement::Add<LaserPointerSimple>("a line straight ahead");
    Placement::Add<PreferenceText>("beside a text: it shows one of the user's preferences");
    Placement::Add<PreferenceInteractivity>("a preference decides whether a control can be used, or an object is seen");
    Placement::Add<VisibleCondition>("is seen only in certain editions, on certain devices, in the menu or outside it");
    Placement::Add<MuteForMenu>("its sounds are silent in the menu");
    Placement::Add<MoveAfterSplash>("moves when the splash is over");
    Placement::Add<SceneRole>("its object is the edition's own loading sign, or stands in for another thing");
    Placement::Add<DisableOnCreate>("is hidden at first");
    Placement::Add<DisableObjectsOnCreate>("other objects are hidden at first");
    // The second half is an instruction to whoever places it: this component goes before one such
    // as SwitchOnClick or ToggleObject.
    Placement::Add<MeshButtonDefault>("makes a button of a shape: put it before what a click on it switches");
    Placement::Add<SwitchOnClick>("a click on it hides and shows objects");
    Placement::Add<ToggleObject>("clicks on it show and hide an object by turns");
}

} // namespace lumora
