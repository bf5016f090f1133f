#pragma once

namespace lumora {

/// Adds the section for guided sessions to the settings: at the guide's station who may join, elsewhere which station
/// to join.
void AddSessionSettings();

} // namespace lumora
