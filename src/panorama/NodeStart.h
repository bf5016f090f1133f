#pragma once

#include <string>

namespace lumora {

/// Runs the actions at a node's start once everything of it is there: the skin is told, and the scripts run.
void RunNodeStartActions(const std::string& nodeId);

} // namespace lumora
