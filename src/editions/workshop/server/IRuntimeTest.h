#pragma once

#include "engine/scene/Component.h"

namespace lumora {

class ApiTestRunner;

/// Checks one part of what speaks with the edition's server. ApiTestRunner makes one, runs it and takes it away again.
class IRuntimeTest : public Component {
public:
    /// All its checks; each makes one report to the runner.
    virtual Routine RunTests() = 0;
    ApiTestRunner* testRunner = nullptr;
};

} // namespace lumora
