#include "ui/canvases/PanelTurning.h"

#include "engine/base/Log.h"
#include "engine/graphics/Display.h"
#include "engine/pointers/Pointers.h"
#include "xr/devices/XRManager.h"

namespace lumora {

void DragToRotate::OnPotentialDrag(PointerEvent&) {
    if (rotateAroundTransform) rotationAtPress = rotateAroundTransform->Rotation();
}

void DragToRotate::OnDrag(PointerEvent& event) {
    if (!rotateAroundTransform) return;
    if (Camera* camera = Camera::Main(); camera && event.source) {
        if (event.hit.object)
            rotateAroundTransform->SetRotation(LookRotation(event.hit.point - camera->GetObject().Position()));
        return;
    }
    constexpr float degreesPerPixel = 0.1f;
    glm::vec2 turn = (event.position - event.pressPosition) * degreesPerPixel;
    glm::vec3 angles = EulerAngles(rotationAtPress * Euler(-turn.y, turn.x, 0));
    rotateAroundTransform->SetRotation(Euler(angles.x, angles.y, 0));
}

void PanelRotator::ApplyRotations() {
    std::vector<Object*> shown;
    std::ranges::copy_if(GetObject().Children(), std::back_inserter(shown), &Object::Active);
    auto centre = std::ranges::find(shown, centerPanel.Get());
    if (centre == shown.end())
        return Log::Error("[PanelRotator ApplyRotations] The center panel is no active child of {}",
                          GetObject().Name());
    for (auto panel = shown.begin(); panel != shown.end(); ++panel) {
        glm::vec3 angles = EulerAngles((*panel)->LocalRotation());
        (*panel)->SetLocalRotation(Euler(angles.x, degreesPerStep * float(panel - centre), angles.z));
    }
}

void DragThresholdUtil::Start() {
    defaultValue = Pointers::Get().dragThreshold;
    if (auto* manager = XRManager::Instance())
        manager->xrActiveStateChange.Add(*this, [this](bool vrActive) { SetDragThreshold(vrActive); });
    SetDragThreshold(XRManager::vrActive);
}

void DragThresholdUtil::SetDragThreshold(bool vrActive) {
    float base = vrActive ? float(vrValue) : defaultValue;
    Pointers::Get().dragThreshold = std::max(base, std::floor(base * Display::Density()));
}

void DragAroundZero::OnPointerDown(PointerEvent&) { Log::Info("Pressing down on {}", GetObject().Name()); }

} // namespace lumora
