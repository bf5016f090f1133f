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
    float half = std::max(halfExtent.y, halfExtent.x / ScreenAspect());
    if (auto* xr = XRManager::Instance()) xr->SetCameraFov(2 * glm::degrees(std::atan(half)), VerticalFov, true);
}

void FlatPicture::LateUpdate() {
    auto* xr = XRManager::Instance();
    if (!xr || XRManager::vrActive || !StateManager::IsTour() || NodeState::mediaPlayingIsolated) return;
    glm::vec2 halfView = std::tan(glm::radians(xr->rig.centre->fieldOfView / 2)) * glm::vec2(ScreenAspect(), 1);
    auto within = [](float angle, float halfPicture, float halfSeen) {
        float room = std::max(0.f, glm::degrees(std::atan(halfPicture) - std::atan(halfSeen)));
        return std::clamp(angle, -room, room);
    };
    glm::vec2 look(GetCameraPan(), GetCameraTilt()), allowed;
    allowed.x = within(look.x, halfExtent.x, halfView.x);
    // The sides of a flat picture are farther away and look less high.
    allowed.y = within(look.y, halfExtent.y * std::cos(glm::radians(allowed.x)), halfView.y);
    if (allowed != look) xr->rig.head->SetRotation(Euler(-allowed.y, -allowed.x, 0));
}

} // namespace lumora
