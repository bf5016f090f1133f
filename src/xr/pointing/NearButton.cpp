#include "xr/pointing/NearButton.h"

#include "engine/pointers/Listeners.h"
#include "engine/pointers/Pointers.h"
#include "state/skin/SkinLoadState.h"
#include "xr/devices/XRManager.h"
#include "xr/pointing/ClickTarget.h"

namespace lumora {

/// Elements of a skin pass clicks on to one another; nothing else does.
static bool IsOfSkin(const PointerHit& hit) {
    Object* listener = NearestListener<PointerClick>(hit.object.Get());
    return listener && listener->Get<ClickRelay>();
}

glm::vec3 TowardsNearButton(const Ray& ray, int pointer) {
    // In degrees. With this reach, a button of 20 units is as easy to hit as one of the player's own.
    constexpr float reach = 1, step = 0.25f, turn = 45;
    if (!XRManager::vrActive || !SkinLoadState::skinLoaded) return ray.direction;
    auto met = Pointers::Get().AllAlong(ray);
    if (!met.empty() && (!IsOfSkin(met.front()) || ClickTarget(pointer, met.front()))) return ray.direction;
    // What is dragged stays the same: a slider must not lose its head to a button beside it.
    Object* dragged = met.empty() ? nullptr : NearestListener<PointerDrag>(met.front().object.Get());
    glm::quat ahead = LookRotation(ray.direction);
    for (float aside = step; aside <= reach; aside += step)
        for (float around = 0; around < 360; around += turn) {
            glm::vec3 direction = ahead * Euler(0, 0, around) * Euler(aside, 0, 0) * glm::vec3(0, 0, 1);
            auto hits = Pointers::Get().AllAlong({ray.origin, direction});
            if (hits.empty() || !IsOfSkin(hits.front()) || !ClickTarget(pointer, hits.front())) continue;
            if (!dragged || hits.front().object->IsBelow(*dragged)) return direction;
        }
    return ray.direction;
}

} // namespace lumora
