#pragma once

#include "engine/scene/Component.h"

#include <functional>
#include <string>
#include <vector>

namespace lumora {

/// Something that a developer can start by hand.
struct DeveloperCommand {
    std::string label;
    std::function<void()> run;
};

/// A component's role: it has such commands. ProbeMenu shows them.
class DeveloperCommands {
public:
    virtual std::vector<DeveloperCommand> Commands() = 0;

protected:
    ~DeveloperCommands() = default;
};

} // namespace lumora
