#include "panorama/decor/GUIArrows.h"

#include "engine/graphics/Camera.h"
#include "engine/scene/Input.h"
#include "foundation/edition/Customization.h"
#include "foundation/ports/EventManager.h"
#include "foundation/ports/GuidedSession.h"
#include "hotspots/marks/HotspotDecorations.h"
#include "panorama/decor/AttentionArrows.h"
#include "xr/devices/InputHelper.h"
#include "xr/devices/XRManager.h"
#include "xr/pointing/ControllerHandler.h"

namespace lumora {

void GUIArrows::Awake() {
    if (Claim(*this)) EventManager::onResetPanorama.Add(*this, [this] { Hide(false); });
}

void GUIArrows::Show(glm::vec3 direction, bool send) {
    constexpr float distance = 9;
    Hide(false);
    focusObject = Object::Create("FocusRings");
    focusObject->SetPosition(Normalised(direction) * distance);
    auto& circles = focusObject->Add<HotspotFadingCircles>();
    circles.color1 = Customization::Get().colorSettings.arrowCircle1;
    circles.color2 = Customization::Get().colorSettings.arrowCircle2;
    if (auto* arrows = AttentionArrows::Instance()) arrows->SetFocus(direction);
    if (send) GuidedSession::Get().SendArrows(direction, true);
}

void GUIArrows::Hide(bool send) {
    if (focusObject) focusObject->Destroy();
    if (auto* arrows = AttentionArrows::Instance()) arrows->SetFocus({});
    if (send) GuidedSession::Get().SendArrows({}, false);
}

void GUIArrows::ToggleArrows(bool ahead) {
    Camera* camera = Camera::Main();
    if (focusObject || !camera) return Hide(true);
    glm::vec3 direction = camera->GetObject().Forward();
    if (ahead) return Show(direction, true);
    if (!XRManager::vrActive)
        direction = camera->ScreenRay(InputHelper::MousePosition()).direction;
    else if (auto& ray = ControllerHandler::activeRayInteractor)
        direction = ray->End() - camera->GetObject().Position();
    Show(direction, true);
}

} // namespace lumora
