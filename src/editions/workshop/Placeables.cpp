#include "editions/workshop/Placeables.h"

#include "editions/workshop/ApiTestRunner.h"
#include "foundation/edition/Placement.h"

namespace lumora {

void AddWorkshopPlaceables() {
    Placement::Add<ApiTestRunner>("tests what speaks with the edition's server, without one");
}

} // namespace lumora
