#pragma once

namespace lumora {

/// Makes everything that guided sessions need on this device. After the tour session; not where the edition has no
/// networking.
void BuildSession();

/// The components that an edition may place itself.
void AddSessionPlaceables();

} // namespace lumora
