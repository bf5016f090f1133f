#pragma once

namespace lumora {

/// Enters this folder's components in the table of those that an edition can place.
void AddXrPlaceables();

} // namespace lumora
