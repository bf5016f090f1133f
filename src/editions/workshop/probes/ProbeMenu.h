#pragma once

#include "editions/workshop/BenchPanel.h"

namespace lumora {

/// A button in the lower right corner that lists all objects below this one. Each can be switched on and off, and has
/// buttons for its components' DeveloperCommands. Starting one closes the list, for a free view.
class ProbeMenu : public Component {
public:
    void Start() override;

private:
    void AddProbe(Object& probe);

    Ref<BenchPanel> panel;
};

} // namespace lumora
