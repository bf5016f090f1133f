#pragma once

#include "ui/look/Look.h"

namespace lumora {

/// A button in the lower right corner with a list of all objects below this one. Each can be switched on and off, and
/// has a button for whatever a developer can start in its components.
class ProbeMenu : public Component {
public:
    void Start() override;

private:
    void AddProbe(Object& probe);

    Ref<Rectangle> rows;
};

} // namespace lumora
