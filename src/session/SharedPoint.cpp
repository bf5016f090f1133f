#include "session/SharedPoint.h"

#include "engine/pointers/Pointer.h"
#include "engine/scene/World.h"
#include "engine/ui/Canvas.h"
#include "engine/ui/ScrollView.h"
#include "state/tour/NodeObjects.h"

#include <algorithm>

namespace lumora {

/// Null for what lies over the screen: it has no place in the world. Menus, tools and pointers come along with each
/// user.
static const Rectangle* PartOfPlace(const Object* object) {
    Canvas* canvas = object ? Canvas::Of(*object) : nullptr;
    bool stands = canvas && canvas->Outermost().GetKind() == Canvas::Kind::World;
    bool ofPlace = stands && std::ranges::any_of(NodeObjects::panoObjects,
                                                 [&](auto& placed) { return placed && object->IsBelow(*placed); });
    return ofPlace ? object->Get<Rectangle>() : nullptr;
}

SharedPoint SharedPoint::On(const PointerHit& hit) {
    const Object* object = hit.object.Get();
    const Rectangle* part = PartOfPlace(object);
    // A mark is also met at its name, and a slider beside its track.
    while (part && !part->Local().Contains(glm::vec2(object->ToLocal(hit.point)))) {
        object = object->Parent();
        part = PartOfPlace(object);
    }
    // The walls around a film in a headset all have one name.
    if (!part || World::Get().FindByPath(object->ScenePath()) != object) return {};
    constexpr float steps = 500; // smaller ones are not worth a message
    glm::vec2 place = (glm::vec2(object->ToLocal(hit.point)) - part->Local().min) / part->Size();
    return {object->ScenePath(), glm::vec3(glm::round(place * steps) / steps, 0)};
}

std::optional<glm::vec3> SharedPoint::Here() const {
    const Rectangle* shown = PartOfPlace(World::Get().FindByPath(part));
    if (!shown) return {};
    glm::vec2 within = glm::min(glm::vec2(1), glm::max(glm::vec2(0), glm::vec2(place))); // also what is no number
    glm::vec3 point = shown->GetObject().ToWorld({shown->Local().min + within * shown->Size(), 0});
    auto* view = shown->GetObject().GetAbove<ScrollView>();
    if (!view) return point;
    // A word that is scrolled out of sight here is pointed at from the edge.
    const Rect& window = view->Get<Rectangle>()->Local();
    glm::vec2 seen = glm::clamp(glm::vec2(view->GetObject().ToLocal(point)), window.min, window.Max());
    return view->GetObject().ToWorld(glm::vec3(seen, 0));
}

} // namespace lumora
