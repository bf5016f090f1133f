#include "engine/ui/KeyRing.h"

#include "engine/graphics/Display.h"
#include "engine/ui/Graphic.h"
#include "engine/ui/Layout.h"

namespace lumora {

static constexpr float width = KeyRing::outside / 2; // the other half is a gap

Object& KeyRing::AddTo(Object& widget, float radius) {
    Rectangle& place = Rectangle::Create("KeyRing", widget).Fill(-outside, -outside, -outside, -outside);
    place.GetObject().Add<LayoutElement>().ignore = true;
    Plate& plate = place.GetObject().Add<Plate>().SetRadius(radius + outside).SetBorder(width, Colour(1));
    plate.SetTint(Colour(0));
    plate.pointerTarget = false;
    return place.GetObject();
}

void KeyRing::Follow() {
    // A widget that knows keys is not met by their pointer.
    const Pointers& pointers = Pointers::Get();
    auto met = pointers.Under(PointerId::Keys);
    auto* around = met && pointers.Selected() ? pointers.Selected()->Get<Rectangle>() : nullptr;
    // Some elements only hold others together.
    if (around && glm::any(glm::lessThan(around->Size(), glm::vec2(1)))) around = met->object->Get<Rectangle>();
    Canvas* canvas = around ? Canvas::Of(around->GetObject()) : nullptr;
    Object* frame = canvas ? &canvas->Outermost().GetObject() : nullptr;
    if (ring && ring->Parent() != frame) std::exchange(ring, nullptr)->Destroy();
    if (!frame) return;

    constexpr float radius = 12;
    if (!ring) {
        ring = AddTo(*frame, radius);
        // The ring is also seen before white walls.
        Rectangle& edge = Rectangle::Create("Edge", *ring->Get<Rectangle>()).Fill(-1, -1, -1, -1);
        Plate& plate =
            edge.GetObject().Add<Plate>().SetRadius(radius + outside + 1).SetBorder(1, Colour(0, 0, 0, 0.6f));
        plate.SetTint(Colour(0));
        plate.pointerTarget = false;
    }
    glm::vec2 low(1e6f), high(-1e6f);
    for (glm::vec3 corner : around->WorldCorners()) {
        glm::vec2 place = frame->ToLocal(corner);
        low = glm::min(low, place), high = glm::max(high, place);
    }
    glm::vec2 middle = (low + high) / 2.0f - frame->Get<Rectangle>()->Local().Centre();
    // A canvas in the world may be seen much smaller than it is.
    bool inWorld = canvas->Outermost().GetKind() == Canvas::Kind::World;
    float pixels = inWorld ? glm::length(pointers.SizeOf(around->GetObject())) : 0;
    // As for panels, a unit grows with the window, and is never less than a pixel.
    float pixelsOfUnit = std::max(glm::length(glm::vec2(Display::Size())) / glm::length(glm::vec2(1280, 720)), 1.0f);
    float scale = pixels > 0 ? std::max(glm::length(high - low) * pixelsOfUnit / pixels, 1.0f) : 1;
    ring->SetLocalScale(scale);
    ring->Get<Rectangle>()->Pin({0.5f, 0.5f}, middle, (high - low) / scale + 2 * outside);
}

} // namespace lumora
