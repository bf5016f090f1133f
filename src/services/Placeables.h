#pragma once

namespace lumora {

/// What an edition can place of this folder.
void AddServicePlaceables();

} // namespace lumora
