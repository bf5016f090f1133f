#include "editions/Placeables.h"

#include "editions/brightvault/BrightvaultGallery.h"
#include "editions/extras/AboutHandler.h"
#include "editions/extras/AnimalController.h"
#include "editions/extras/BubbleManager.h"
#include "editions/extras/CardLayouts.h"
#include "editions/extras/CompassController.h"
#include "editions/extras/CompassNeedlePhysics.h"
#include "editions/extras/PanelExtras.h"
#include "editions/extras/SixySudokuGenerator.h"
#include "editions/extras/TeskAudioControl.h"
#include "editions/extras/TrafficManager.h"
#include "editions/marlo/MarloMenu.h"
#include "editions/marlo/MarloStart.h"
#include "editions/marlo/MarloVRFlow.h"
#include "editions/zor/ZOR_Customization.h"
#include "editions/zor/ZOR_MenuManager.h"
#include "foundation/edition/Placement.h"

namespace lumora {

void AddExtrasPlaceables() {
    Placement::Add<BrightvaultGallery>("people sign in and choose a scenario, in place of the menu of tours");
    Placement::Add<WaypointCircuit>("its children are the waypoints of a closed track");
    Placement::Add<TrafficManager>("a little train, in the menu and around a tour's viewer");
    Placement::Add<CompassController>("a compass in the hand that does not point");
    Placement::Add<CompassNeedlePhysics>("a needle that swings to north in its parent");
    Placement::Add<Compass>("a flat dial that the node's north turns");
    Placement::Add<BubbleManager>("bubbles that FishBubbles asks for");
    Placement::Add<FishBubbles>("a click on it lets bubbles rise");
    Placement::Add<Creature>("a little pig that strolls about");
    Placement::Add<AnimalController>("a pig that comes along with somebody, and can be clicked");
    Placement::Add<PiggyAIBehavior>("a young pig that runs to its mother");
    Placement::Add<KestraneCardPositioner>("the menu is a wall of nine or seven cards");
    Placement::Add<TeskLearningCardPositioner>("the menu is two rows of up to six, around the viewer");
    Placement::Add<TeskMenuSettings>("the menu's own rows hold six cards each");
    Placement::Add<TeskAudioControl>("the skin tells how loud the background is");
    Placement::Add<DragTitleBar>("its panel can be dragged by it");
    Placement::Add<ButtonSetup>("words for a button");
    Placement::Add<AboutHandler>("a drop-down menu with pages about the program");
    Placement::Add<SixySudokuGenerator>("writes a small sudoku to the log");
    Placement::Add<MarloMenu>("the menu is a web page that fills a phone's screen");
    Placement::Add<MarloVRFlow>("leads from that page into its tours and back");
    Placement::Add<MarloStart>("the phone is held upright at the start");
    Placement::Add<ZOR_Customization>("reads the tours of an account from the edition's database");
    Placement::Add<ZOR_MenuManager>("a menu for them, with a login");
}

} // namespace lumora
