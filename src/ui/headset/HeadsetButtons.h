#pragma once

#include "ui/look/Look.h"

namespace lumora {

/// Two buttons for a menu: one leads into the headset and out of it, the other hides the controllers. A button exists
/// only where it can do something.
class HeadsetButtons : public Component {
public:
    /// Adds the buttons at the end of this row.
    void Build(Rectangle& row);
    void Update() override;

private:
    Routine ToggleView();
    Look::ButtonParts view, controllers;
    /// The state that the icons and texts show.
    bool inHeadset = false, controllersHidden = false;
};

} // namespace lumora
