#pragma once

#include "engine/scene/Routine.h"

#include <string>

namespace lumora {

/// Reports an error to the edition's server. The caller must check whether the user allows that.
class ErrorReportClient {
public:
    /// Tries only once. Without `tourXml` and a node, the open ones are named.
    static Routine Submit(std::string level, std::string message, std::string stackTrace, std::string tourXml = {},
                          std::string tourNode = {});
};

} // namespace lumora
