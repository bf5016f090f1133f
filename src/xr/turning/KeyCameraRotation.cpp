/*
 * Turns the view from the held arrow keys, with a speed that approaches the wanted one smoothly
 * and at the same pace at any frame rate. When something else needs the keys, only the wanted
 * speed becomes zero, so a turn under way fades out instead of stopping dead.
 */
#include "xr/turning/KeyCameraRotation.h"

#include "engine/base/Clock.h"
#include "engine/graphics/Camera.h"
#include "engine/pointers/Pointers.h"
#include "foundation/ports/StateManager.h"
#include "state/tour/NodeState.h"
#include "xr/devices/InputHelper.h"
#include "xr/devices/XRManager.h"

#include <cmath>

namespace lumora {

void KeyCameraRotation::Update() {
    auto& pointers = Pointers::Get();
    pointers.arrowsBegin = StateManager::IsMenu();
    // In the headset's view, the arrow keys turn in steps instead, as a stick does.
    bool covered = StateManager::IsMenu() || (NodeState::mediaPlayingIsolated && !NodeState::positionAway);
    bool taken =
        XRManager::vrActive || covered || pointers.Selected() || InputHelper::CtrlOrCmd() || InputHelper::Alt();
    glm::vec2 wanted{0};
    if (!taken)
        wanted = {InputHelper::KeyHeld(Key::Right) - InputHelper::KeyHeld(Key::Left),
                  InputHelper::KeyHeld(Key::Up) - InputHelper::KeyHeld(Key::Down)};
    // The movement begins and ends softly.
    speed = glm::mix(wanted, speed, std::exp(-float(Time::Delta()) / 0.08f));
    // The fading alone only comes ever nearer to zero; this ends it, so that later frames return
    // without turning.
    if (wanted == glm::vec2(0) && glm::length(speed) < 0.01f) speed = {0, 0};
    Camera* camera = Camera::Main();
    if (!camera || speed == glm::vec2(0)) return;
    RotateRightLeft(-speed.x * camera->fieldOfView);
    RotateUpDown(speed.y * camera->fieldOfView);
}

} // namespace lumora
