#include "app/Placeables.h"

#include "foundation/edition/Placement.h"
#include "scripts/EditionEvent.h"
#include "ui/Placeables.h"
#include "xr/Placeables.h"

namespace lumora {

void AddPlaceables() {

    AddXrPlaceables();
    AddUiPlaceables();
    Placement::Add<EditionEvent>("acts on a button or another event of AppController");
}

} // namespace lumora
