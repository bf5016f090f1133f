#include "panorama/FlatPicture.h"

#include "engine/graphics/Display.h"
#include "foundation/ports/StateManager.h"
#include "foundation/values/RecordValues.h"
#include "foundation/values/ViewAngles.h"
#include "state/tour/NodeState.h"
#include "xr/devices/XRManager.h"

namespace lumora {

static float ScreenAspect() {
    glm::vec2 size = glm::max(Display::Size(), 1);
    return size.x / size.y;
}

std::optional<glm::vec2> FlatPicture::HalfExtent(const Record& node) {
    if (node["flat"] != "1") return {};
    glm::vec2 size(GetDictFloat(node, "width"), GetDictFloat(node, "height"));
    return size.x > 0 && size.y > 0 ? size / std::max(size.x, size.y) : glm::vec2(1);
}

void FlatPicture::Awake() {
    Fit();
    Display::OnResized().Add(*this, [this](glm::ivec2) { Fit(); });
}

/// Shows the whole picture, unless the viewer has zoomed in.
void FlatPicture::Fit() {
    auto* xr = XRManager::Instance();
    if (!xr) return;
    float seen = xr->rig.centre->fieldOfView;
    bool zoomedIn = seen < whole - 0.1f && StateManager::IsTour() && !XRManager::vrActive;
    whole = 2 * glm::degrees(std::atan(std::max(halfExtent.y, halfExtent.x / ScreenAspect())));
    xr->SetCameraFov(whole, VerticalFov, true);
    if (zoomedIn) xr->rig.SetFieldOfView(std::min(seen, whole));
}

void FlatPicture::LateUpdate() {
    auto* xr = XRManager::Instance();
    if (!xr) return;
    if (XRManager::vrActive || !StateManager::IsTour() || NodeState::mediaPlayingIsolated) return LookAhead();
    Camera& camera = *xr->rig.centre;
    glm::vec3 ahead = xr->rig.head->Forward();
    glm::vec2 halfView = std::tan(glm::radians(camera.fieldOfView / 2)) * glm::vec2(ScreenAspect(), 1);
    glm::vec2 room = glm::max(halfExtent - halfView, 0.0f);
    glm::vec2 wanted = glm::vec2(ahead) / std::max(ahead.z, 0.01f), middle = glm::clamp(wanted, -room, room);
    if (middle != wanted || ahead.z <= 0) xr->rig.head->SetRotation(LookRotation({middle, 1}));
    // The eye moves along the picture and stays square to it: if it turned, the picture would seem to tilt.
    camera.GetObject().SetRotation({1, 0, 0, 0});
    camera.shift = middle;
}

/// Lets the view follow the head again.
void FlatPicture::LookAhead() {
    auto* xr = XRManager::Instance();
    if (!xr || !xr->rig.centre || xr->rig.centre->shift == glm::vec2(0)) return;
    xr->rig.centre->GetObject().SetLocalRotation({1, 0, 0, 0});
    xr->rig.centre->shift = glm::vec2(0);
}

} // namespace lumora
