/*
 * Works out where each rectangle stands and how large it is from its parent's rectangle, its
 * anchors and its offsets. Each setter first adopts a place that the object was given directly,
 * then changes its values and calls Apply, which passes a changed rectangle on to the children.
 * What layout groups decide is left to LayoutPass, where changed rectangles are queued.
 */
#include "engine/ui/Rectangle.h"

#include "engine/ui/Canvas.h"
#include "engine/ui/LayoutPass.h"

namespace lumora {

Rectangle& Rectangle::Create(std::string name, Object& parent, glm::vec2 size) {
    return Object::Create(std::move(name), parent).Add<Rectangle>().SetSizeOffset(size);
}

void Rectangle::OnEnable() {
    Apply();
    MarkDirty();
    Canvas::ContentChanged(GetObject());
}

void Rectangle::OnDisable() {
    // The group above must close the gap that this member leaves.
    if (Object* parent = GetObject().Parent(); parent && parent->Get<LayoutGroup>())
        if (Rectangle* above = parent->Get<Rectangle>()) above->MarkDirty();
    Canvas::ContentChanged(GetObject());
}

void Rectangle::OnChildrenChanged() {
    // A child that comes from elsewhere is the last one, and still stands where it stood there.
    Object* last = GetObject().Children().empty() ? nullptr : GetObject().Children().back();
    // Applying it takes over the new parent, and keeps the place where it stands now as its
    // position.
    if (auto* below = last ? last->Get<Rectangle>() : nullptr; below && below->placedBelow != &GetObject())
        below->Apply();
    if (GetObject().Get<LayoutGroup>()) MarkDirty();
    Canvas::ContentChanged(GetObject());
}

Rectangle& Rectangle::SetAnchors(glm::vec2 min, glm::vec2 max) {
    AdoptPlace();
    anchorMin = min;
    anchorMax = max;
    Apply();
    return *this;
}

// The position value stays, so the rectangle shifts: with both anchors at one point and a width of
// 100, going from pivot 0.5 to 0 moves the left edge from -50 to 0 as seen from the object.
Rectangle& Rectangle::SetPivot(glm::vec2 value) {
    AdoptPlace();
    pivot = value;
    Apply();
    return *this;
}

Rectangle& Rectangle::SetPosition(glm::vec2 value) {
    AdoptPlace();
    position = value;
    Apply();
    return *this;
}

Rectangle& Rectangle::SetSizeOffset(glm::vec2 value) {
    AdoptPlace();
    sizeOffset = value;
    Apply();
    return *this;
}

Rectangle& Rectangle::SetDepth(float z) {
    AdoptPlace();
    depth = z;
    Apply();
    return *this;
}

Rectangle& Rectangle::Pin(glm::vec2 point, glm::vec2 offset, glm::vec2 newSize) {
    AdoptPlace();
    anchorMin = anchorMax = pivot = point;
    position = offset;
    sizeOffset = newSize;
    Apply();
    return *this;
}

Rectangle& Rectangle::Fill(float left, float bottom, float right, float top) {
    AdoptPlace();
    anchorMin = {0, 0};
    anchorMax = {1, 1};
    sizeOffset = {-left - right, -bottom - top};
    // The position belongs to the pivot, not to the corner. With margins of 10 left and 30 right
    // in a parent 200 wide and pivot 0.5, the offset is -40 and the position -10: the pivot stands
    // at 90, the width is 160 and the left edge lies at 10.
    position = glm::vec2(left, bottom) + pivot * sizeOffset;
    Apply();
    return *this;
}

std::array<glm::vec3, 4> Rectangle::WorldCorners() const {
    glm::vec2 min = local.min, max = local.Max();
    const Object& object = GetObject();
    return {object.ToWorld({min.x, min.y, 0}), object.ToWorld({min.x, max.y, 0}), object.ToWorld({max.x, max.y, 0}),
            object.ToWorld({max.x, min.y, 0})};
}

void Rectangle::MarkDirty() { LayoutPass::Queue(*this); }
void Rectangle::LayOutNow() { LayoutPass::RunBelow(*this); }

/// Takes over a new place or parent that the object was given directly, past this rectangle.
void Rectangle::AdoptPlace() {
    Object* parent = GetObject().Parent();
    glm::vec3 place = GetObject().LocalPosition();
    if (place == placed) {
        placedBelow = parent;
        return;
    }
    if (parent == placedBelow) {
        // MovedAside compares with `placed`, so this has to come before `placed` is overwritten
        // below.
        position += MovedAside();
    } else {
        const Rectangle* above = parent ? parent->Get<Rectangle>() : nullptr;
        Rect around = above ? above->Local() : Rect();
        // This is the formula in Apply solved for the position, so the object stays where it is
        // under its new parent.
        position = glm::vec2(place) - around.min - around.size * glm::mix(anchorMin, anchorMax, pivot);
    }
    depth = place.z;
    placed = place;
    placedBelow = parent;
}

void Rectangle::Apply() {
    AdoptPlace();
    const Rectangle* above = placedBelow ? placedBelow->Get<Rectangle>() : nullptr;
    Rect around = above ? above->Local() : Rect();
    glm::vec3 place(around.min + around.size * glm::mix(anchorMin, anchorMax, pivot) + position, depth);
    // `placed` is set before the object moves, so that the move isn't taken for one made from
    // outside.
    if (place != placed) GetObject().SetLocalPosition(placed = place);

    glm::vec2 size = around.size * (anchorMax - anchorMin) + sizeOffset;
    // The pivot is the origin of the local rectangle: a width of 100 with pivot 0.5 runs from -50
    // to 50.
    Rect before = std::exchange(local, {-pivot * size, size});
    // The children depend only on this local rectangle, so when it is the same, nothing below has
    // to change.
    if (before.min == local.min && before.size == size) return;
    // The mark stays until LayoutPass settles the rectangle. While groups arrange, nothing is
    // queued, and this mark alone can tell the pass to go on into a resized member.
    resized |= before.size != size;
    MarkDirty();
    for (Object* child : GetObject().Children())
        if (Rectangle* below = child->Get<Rectangle>()) below->Apply();
}

} // namespace lumora
