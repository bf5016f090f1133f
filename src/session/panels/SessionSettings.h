#pragma once

namespace lumora {

/// Adds the section on guided visits to the settings: at the guide's station who may come, elsewhere whom to join.
void AddSessionSettings();

} // namespace lumora
