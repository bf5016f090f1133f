#pragma once

#include "foundation/values/Record.h"

#include <string>

namespace lumora {

/// Older tours write a hotspot's scripts into its texts, each behind a marker such as "vrscript-onclick:". Stores
/// them under the keys that scripts have now, where those are still empty.
void ParseLegacyVrScript(std::string script, Record& hotspot);

} // namespace lumora
