#include "xr/KeyCameraRotation.h"

#include "engine/base/Clock.h"
#include "engine/graphics/Camera.h"
#include "engine/pointers/Pointers.h"
#include "foundation/StateManager.h"
#include "xr/InputHelper.h"

#include <cmath>

namespace lumora {

void KeyCameraRotation::Update() {
    bool choose = StateManager::IsMenu() || InputHelper::CtrlOrCmd() || InputHelper::Alt();
    if (Pointers::Exists()) {
        Pointers::Get().arrowsBegin = StateManager::IsMenu();
        choose = choose || Pointers::Get().Selected();
    }
    glm::vec2 wanted{0};
    if (!choose)
        wanted = {InputHelper::KeyHeld(Key::Right) - InputHelper::KeyHeld(Key::Left),
                  InputHelper::KeyHeld(Key::Up) - InputHelper::KeyHeld(Key::Down)};
    // Begins and ends softly.
    speed = glm::mix(wanted, speed, std::exp(-float(Time::Delta()) / 0.08f));
    if (wanted == glm::vec2(0) && glm::length(speed) < 0.01f) speed = {0, 0};
    Camera* camera = Camera::Main();
    if (!camera || speed == glm::vec2(0)) return;
    RotateRightLeft(-speed.x * camera->fieldOfView);
    RotateUpDown(speed.y * camera->fieldOfView);
}

} // namespace lumora
