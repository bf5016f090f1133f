#pragma once

namespace lumora {

/// The extras that editions may put into their scene.
void AddExtrasPlaceables();

} // namespace lumora
