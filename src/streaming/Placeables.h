#pragma once

namespace lumora {

/// Adds the streams that an edition may place to its table.
void AddStreamingPlaceables();

} // namespace lumora
