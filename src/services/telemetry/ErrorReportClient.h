#pragma once

#include "engine/scene/Routine.h"

#include <string>

namespace lumora {

/// Reports an error to the edition's server. Whether the user allows that is for the caller to ask.
class ErrorReportClient {
public:
    /// Once; what does not arrive is lost. Without a tour and a node it names those that are open.
    static Routine Submit(std::string level, std::string message, std::string stackTrace, std::string tourXml = {},
                          std::string tourNode = {});
};

} // namespace lumora
