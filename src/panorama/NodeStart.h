#pragma once

#include <string>

namespace lumora {

/// What a node does by itself once all of it is there: the skin learns of it, and its scripts run.
void RunNodeStartActions(const std::string& nodeId);

} // namespace lumora
