#include "app/Placeables.h"

#include "foundation/edition/Placement.h"
#include "hotspots/HotspotDecorations.h"
#include "images/ImageLoaders.h"
#include "media/films/VideoManager.h"
#include "media/sound/LoadAudio.h"
#include "panorama/decor/SceneDecor.h"
#include "scripts/EditionEvent.h"
#include "ui/Placeables.h"
#include "xr/Placeables.h"

namespace lumora {

void AddPlaceables() {

    AddXrPlaceables();
    AddUiPlaceables();
    Placement::Add<LoadImage>("shows a picture of the edition");
    Placement::Add<LoadTexture>("shows a picture that the server announces");
    Placement::Add<TextFormatter>("fills in the placeholders of its label");
    Placement::Add<VideoManager>("makes still pictures of films");
    Placement::Add<LoadAudio>("plays a sound, in the menu or outside it");
    Placement::Add<HotspotFadingCircles>("rings spread from it");
    Placement::Add<HotspotSimple>("a button in the scene");
    Placement::Add<FadeController>("fades meshes and lines");
    Placement::Add<CustomSphere>("a sphere with depths");
    Placement::Add<EditionEvent>("acts on a button or another event of AppController");
}

} // namespace lumora
