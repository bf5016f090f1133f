#include "session/SharedPoint.h"

#include "engine/pointers/Pointer.h"
#include "engine/ui/Rectangle.h"
#include "engine/ui/ScrollView.h"
#include "foundation/values/ScenePaths.h"
#include "state/tour/NodeObjects.h"

#include <algorithm>

namespace lumora {

/// Null for what belongs to no place, as the tools of a session do. Others may have scrolled a text elsewhere: it counts
/// as its window.
static const Rectangle* PartOfPlace(const Object* object) {
    bool belongs = object && object->ActiveInScene() && std::ranges::any_of(NodeObjects::panoObjects, [&](auto& top) {
        return top && object->IsBelow(*top);
    });
    if (!belongs) return nullptr;
    auto* view = object->GetAbove<ScrollView>();
    return view ? view->Get<Rectangle>() : object->Get<Rectangle>();
}

SharedPoint SharedPoint::On(const PointerHit& hit) {
    const Rectangle* part = PartOfPlace(hit.object.Get());
    if (!part) return {};
    constexpr float steps = 500; // smaller ones are not worth a message
    glm::vec2 place = (glm::vec2(part->GetObject().ToLocal(hit.point)) - part->Local().min) / part->Size();
    return {part->GetObject().ScenePath(), glm::vec3(glm::round(place * steps) / steps, 0)};
}

std::optional<glm::vec3> SharedPoint::Here() const {
    const Rectangle* shown = part.empty() ? nullptr : PartOfPlace(FindInScene(part));
    if (!shown) return {};
    glm::vec2 within = glm::min(glm::vec2(1), glm::max(glm::vec2(0), glm::vec2(place))); // also what is no number
    return shown->GetObject().ToWorld({shown->Local().min + within * shown->Size(), 0});
}

} // namespace lumora
