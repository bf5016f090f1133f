#pragma once

namespace lumora {

/// Makes everything for guided sessions on this device. Call this after the tour session is made; not in an edition
/// without networking.
void BuildSession();

/// The components that an edition may place itself.
void AddSessionPlaceables();

} // namespace lumora
