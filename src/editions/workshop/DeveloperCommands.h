#pragma once

#include "engine/scene/Component.h"

#include <functional>
#include <string>
#include <vector>

namespace lumora {

/// An action that a developer can start by hand.
struct DeveloperCommand {
    std::string label;
    std::function<void()> run;
};

/// Interface for components that have such actions. ProbeMenu lists them.
class DeveloperCommands {
public:
    virtual std::vector<DeveloperCommand> Commands() = 0;

protected:
    ~DeveloperCommands() = default;
};

} // namespace lumora
