#pragma once

namespace lumora {

/// The program's self-tests and the probes of those who make it, for editions that switch runtime tests on.
void AddWorkshopPlaceables();

} // namespace lumora
