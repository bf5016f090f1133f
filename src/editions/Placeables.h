#pragma once

namespace lumora {

/// Lets editions put their extras into the scene.
void AddExtrasPlaceables();

} // namespace lumora
