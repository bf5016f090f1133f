#pragma once

namespace lumora {

/// Fills the table of the components that an edition can place, folder by folder.
void AddPlaceables();

} // namespace lumora
