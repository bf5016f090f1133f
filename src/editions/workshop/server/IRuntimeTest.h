#pragma once

#include "engine/scene/Component.h"

namespace lumora {

class ApiTestRunner;

/// Tests one part of what talks to the edition's server. ApiTestRunner creates it, runs it and removes it again.
class IRuntimeTest : public Component {
public:
    /// Makes all checks and reports each one to the runner.
    virtual Routine RunTests() = 0;
    ApiTestRunner* testRunner = nullptr;
};

} // namespace lumora
