#pragma once

#include "ui/look/Look.h"

namespace lumora {

/// Two buttons for a menu, each there only where it can do something: into the headset and out of it, and hiding the
/// controllers.
class HeadsetButtons : public Component {
public:
    /// At the end of this row.
    void Build(Rectangle& row);
    void Update() override;

private:
    Routine ToggleView();
    Look::ButtonParts view, controllers;
    /// What their icons and words say.
    bool inHeadset = false, controllersHidden = false;
};

} // namespace lumora
