/*
 * Turns mouse buttons and Alt into a position for the inherited Follow, or into none, which lets
 * the view coast to rest. Stop forgets both position and speed, so EndDrags halts the view at
 * once.
 */
#include "xr/turning/CameraRotationController.h"

#include "foundation/ports/GuidedSession.h"
#include "foundation/preferences/Preferences.h"
#include "xr/devices/InputHelper.h"
#include "xr/devices/XRManager.h"

namespace lumora {

void CameraRotationController::Start() {
    if (auto* manager = XRManager::Instance()) manager->exitXREvent.Add(*this, [this] { ResetRotation(); });
    preferences.reverseMouseDrag.Follow(*this, [this](bool reverse) { reversed = reverse; });
}

void CameraRotationController::ResetRotation() {
    // Speed left from a drag would turn the view away from the front again.
    Stop();
    // The real part comes first: this is no rotation.
    GetObject().SetLocalRotation({1, 0, 0, 0});
}

void CameraRotationController::Update() {
    if (!InputHelper::MousePresent() || GuidedSession::Get().Status().viewing) return EndDrags();
    glm::vec2 position = InputHelper::MousePosition();
    if (InputHelper::MouseLeftDown()) {
        Stop();
        leftPress.Begin(PointerId::Mouse, position);
    }
    // The mouse may move in the very frame in which the button is let go.
    bool lastStretch = InputHelper::MouseLeftUp() && InputHelper::MouseDelta() != glm::vec2(0);
    // After movement in the frame of the release, the press lasts until the next frame.
    if (!InputHelper::MouseLeft() && !lastStretch) leftPress.End();
    bool drags = leftPress.Turns(position) || InputHelper::MouseRight() || InputHelper::Alt();
    // The start goes in first, so that the second call turns the view by the way from there to the
    // present position.
    if (auto start = leftPress.TakeStart()) Follow(start);
    Follow(drags ? std::optional(position) : std::nullopt);
}

void CameraRotationController::EndDrags() {
    leftPress.End();
    Stop();
}

void CameraRotationController::OnDisable() { EndDrags(); }
void CameraRotationController::OnFocus(bool focused) {
    if (!focused) EndDrags();
}

} // namespace lumora
