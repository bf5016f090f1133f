#pragma once

namespace lumora {

/// The rows of this folder in the table of what an edition can place.
void AddSkinPlaceables();

} // namespace lumora
