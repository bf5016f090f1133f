#include "app/Placeables.h"

#include "app/DeveloperChecks.h"
#include "editions/Placeables.h"
#include "editions/workshop/Placeables.h"
#include "foundation/edition/Placement.h"
#include "foundation/language/LanguageParameterUpdate.h"
#include "hotspots/marks/HotspotDecorations.h"
#include "hotspots/marks/HotspotLook.h"
#include "images/ImageLoaders.h"
#include "learning/quiz/QuizTest.h"
#include "media/films/VideoManager.h"
#include "media/models/DragRigidBodyVR.h"
#include "media/models/ResetObject.h"
#include "media/sound/LoadAudio.h"
#include "panorama/decor/SceneDecor.h"
#include "scripts/EditionEvent.h"
#include "scripts/MeshMouseHelper.h"
#include "services/Placeables.h"
#include "session/SessionScene.h"
#include "skin/Placeables.h"
#include "streaming/Placeables.h"
#include "ui/Placeables.h"
#include "xr/Placeables.h"

namespace lumora {

void AddPlaceables() {
    AddXrPlaceables();
    AddUiPlaceables();
    AddSkinPlaceables();
    AddServicePlaceables();
    AddStreamingPlaceables();
    AddSessionPlaceables();
    AddExtrasPlaceables();
    AddWorkshopPlaceables();
    Placement::Add<LoadImage>("shows a picture of the edition");
    Placement::Add<LoadTexture>("shows a picture that the server announces");
    Placement::Add<LanguageParameterUpdate>("beside a text of the program: keeps up with the values in it");
    Placement::Add<TextFormatter>("fills in the placeholders of its label");
    Placement::Add<VideoManager>("shows the beginnings of films as still pictures");
    Placement::Add<LoadAudio>("plays a sound, in the menu or outside it");
    Placement::Add<DragRigidBodyVR>("can be picked up and thrown");
    Placement::Add<ResetObject>("can be picked up, and goes home when it is let go");
    Placement::Add<HotspotFadingCircles>("rings spread from it");
    Placement::Add<HotspotSimple>("a button in the scene");
    Placement::Add<HotspotLook>("tours' marks wear a picture of the edition");
    Placement::Add<HotspotListener>("a button in the scene that leads to a node");
    Placement::Add<MeshMouseHelper>("pointers on it run scripts");
    Placement::Add<TourParser>("writes a tour's start node to the log");
    Placement::Add<StorageMigration>("tells where the files of an old content folder would go");
    Placement::Add<FadeController>("fades meshes and lines");
    Placement::Add<CustomSphere>("a sphere with depths");
    Placement::Add<QuizTest>("lets rays meet nothing but questions");
    Placement::Add<EditionEvent>("acts on a click, or on an event of AppController such as a controller's button");
}

} // namespace lumora
