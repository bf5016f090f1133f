#pragma once

namespace lumora {

/// Adds this folder's components to the table of those that an edition can place.
void AddUiPlaceables();

} // namespace lumora
