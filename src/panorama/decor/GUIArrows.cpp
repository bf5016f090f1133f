#include "panorama/decor/GUIArrows.h"

#include "engine/base/Clock.h"
#include "engine/graphics/Camera.h"
#include "engine/pointers/Pointers.h"
#include "engine/scene/Input.h"
#include "foundation/edition/Customization.h"
#include "foundation/ports/EventManager.h"
#include "foundation/ports/GuidedSession.h"
#include "hotspots/marks/HotspotDecorations.h"
#include "panorama/decor/AttentionArrows.h"
#include "ui/headset/ControllerCanvasHandler.h"
#include "xr/devices/InputHelper.h"
#include "xr/devices/XRManager.h"
#include "xr/pointing/ControllerHandler.h"

#include <algorithm>
#include <array>

namespace lumora {

void GUIArrows::Awake() {
    if (!Claim(*this)) return;
    EventManager::onResetPanorama.Add(*this, [this] {
        Hide(false);
        lookedAt.reset();
    });
}

void GUIArrows::Update() {
    constexpr float still = 8;
    constexpr double looks = 0.5;
    Camera* camera = Camera::Main();
    if (!XRManager::vrActive || !camera) return;
    glm::vec3 now = camera->GetObject().Forward();
    bool moved = glm::dot(now, view) < std::cos(glm::radians(still));
    if (!moved && Time::Now() - viewSince < looks) return;
    if (!moved && !LooksAtHand(camera->GetObject())) lookedAt = now;
    view = now;
    viewSince = Time::Now();
}

/// Whether the guide looks at a panel in the hand, or at one that was sent ahead from there. Eyes look further down
/// than the head.
bool GUIArrows::LooksAtHand(const Object& eyes) {
    constexpr float eyesSink = 20;
    auto* panels = ControllerCanvasHandler::Instance();
    if (!panels || !Pointers::Exists()) return false;
    return std::ranges::any_of(std::array{0.0f, eyesSink}, [&](float down) {
        auto hits =
            Pointers::Get().AllAlong({eyes.Position(), eyes.Rotation() * Euler(down, 0, 0) * glm::vec3(0, 0, 1)});
        return std::ranges::any_of(hits, [&](auto& hit) { return hit.object->IsBelow(panels->GetObject()); });
    });
}

void GUIArrows::Show(glm::vec3 direction, bool send) {
    constexpr float distance = 9;
    Hide(false);
    focusObject = Object::Create("FocusRings");
    focusObject->SetPosition(Normalised(direction) * distance);
    auto& circles = focusObject->Add<HotspotFadingCircles>();
    circles.maxRadius = 1;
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
    if (ahead) return Show(lookedAt && LooksAtHand(camera->GetObject()) ? *lookedAt : direction, true);
    if (!XRManager::vrActive)
        direction = camera->ScreenRay(InputHelper::MousePosition()).direction;
    else if (auto& ray = ControllerHandler::activeRayInteractor)
        direction = ray->End() - camera->GetObject().Position();
    Show(direction, true);
}

} // namespace lumora
