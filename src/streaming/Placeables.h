#pragma once

namespace lumora {

/// The streams that an edition may place.
void AddStreamingPlaceables();

} // namespace lumora
