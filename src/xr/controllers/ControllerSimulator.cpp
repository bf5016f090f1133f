#include "xr/controllers/ControllerSimulator.h"

#include "engine/pointers/Pointers.h"
#include "xr/devices/InputHelper.h"
#include "xr/pointing/GazeControl.h"

namespace lumora {

void ControllerSimulator::Update() {
    // A selected widget uses these keys itself, and a field the space bar.
    bool key =
        !Pointers::Get().Selected() && (InputHelper::GamepadButtonSouthDown() || InputHelper::KeyDown(Key::Space));
    if (key || (GazeControl::gazeActive && InputHelper::MouseLeftDown())) GazeControl::GazeClickKeepFocus();
}

} // namespace lumora
