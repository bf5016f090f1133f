#pragma once

namespace lumora {

/// Lets editions with runtime tests put the self-tests and the developers' probes into their scene.
void AddWorkshopPlaceables();

} // namespace lumora
