/*
 * Recolours and enlarges things under a pointer, fits list items to their text and draws a
 * straight line ahead of an object. The three components are independent of each other, and
 * optional objects that are not set are skipped.
 */
#include "ui/switches/ItemLooks.h"

#include "engine/ui/Graphic.h"
#include "foundation/ports/ViewDistances.h"

namespace lumora {

// Remembers the look at rest, once. Leaving the object restores this, not a tint set later.
void ColorChanger::Start() {
    if (auto* graphic = targetImage ? targetImage->Get<Graphic>() : nullptr) originalColor = graphic->Tint();
    if (objectToScale) originalLocalScale = objectToScale->LocalScale();
}

void ColorChanger::Change(const Colour& colour, float scale) {
    if (auto* graphic = targetImage ? targetImage->Get<Graphic>() : nullptr) graphic->SetTint(colour);
    // Scales from the remembered size, so entering again during the tween does not add up.
    if (objectToScale)
        Tween::Scale(*objectToScale, originalLocalScale * scale, {.seconds = tweenTime, .ease = Ease::QuadInOut});
}

void AutoResizeItem::RecalculateSize() {
    auto* item = Get<Rectangle>();
    auto* text = GetObject().GetBelow<Label>(true);
    if (!item || !text) return;
    float height = text->SizeFor(item->Size().x).y + padding;
    GetObject().GetOrAdd<LayoutElement>().preferred.y = height;
    // Adding the difference works with stretched anchors, too: from 40 to 62 the offset grows by
    // 22.
    item->SetSizeOffset(item->SizeOffset() + glm::vec2(0, height - item->Size().y)).MarkDirty();
}

void LaserPointerSimple::LateUpdate() {
    Object& object = GetObject();
    float length = ViewDistances::defaultReticleDistance;
    if (reticle) length = std::min(length, glm::distance(object.Position(), reticle->Position()));
    auto& line = object.GetOrAdd<LineRenderer>();
    line.inWorld = true;
    line.SetPoints({object.Position(), object.Position() + object.Forward() * length});
}

} // namespace lumora
