#include "skin/Placeables.h"

#include "foundation/edition/Placement.h"
#include "skin/elements/SkinCanvasDiagnostics.h"
#include "skin/elements/SkinDepthCorrection.h"
#include "skin/pages/SkinElementWebPlayer.h"

namespace lumora {

void AddSkinPlaceables() {
    Placement::Add<SkinCanvasDiagnostics>("logs the measures of a skin's canvases whenever the skin has loaded");
    Placement::Add<SkinElementWebPlayer>("a web page fills its rectangle, or a board one metre wide");
    Placement::Add<SkinDepthCorrection>("in a headset, a skin's element with its own vr-distance stands that far away");
}

} // namespace lumora
