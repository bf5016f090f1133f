#pragma once

#include "editions/workshop/BenchPanel.h"

namespace lumora {

/// A button in the lower right corner with a list of all objects below this one. Each can be switched on and off, and
/// has a button for whatever a developer can start in its components; the list then closes, for a free view.
class ProbeMenu : public Component {
public:
    void Start() override;

private:
    void AddProbe(Object& probe);

    Ref<BenchPanel> panel;
};

} // namespace lumora
