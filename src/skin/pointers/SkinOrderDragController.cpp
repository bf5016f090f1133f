/*
 * Moves a clone with the pointer along one axis and changes its sibling index when its middle
 * passes a neighbour's. The drag lifts the clone and marks it as dragged; each swap lets the
 * cloner lay out the clones again. Ending the drag or disabling the component lowers it and lays
 * out once more.
 */
#include "skin/pointers/SkinOrderDragController.h"

#include "engine/ui/PointerPlace.h"
#include "skin/types/SkinElementCloner.h"
#include "ui/canvases/Lifting.h"

namespace lumora {

void SkinOrderDragController::OnDisable() {
    // OnEndDrag comes here too; without a running drag nothing happens.
    if (!std::exchange(dragger, {})) return;
    // The mark is cleared first, so that the last layout treats this clone like the others.
    Get<SkinElementClone>()->isDragging = false;
    PutAmongNeighbours(GetObject());
    Reflow();
}

void SkinOrderDragController::OnPotentialDrag(PointerEvent& event) {
    event.useDragThreshold = false;
    if (!dragger) lastLocalPointer = PlaceInParent(event);
}

void SkinOrderDragController::OnBeginDrag(PointerEvent& event) {
    if (dragger || event.button != MouseButton::Left) return;
    dragger = event.pointer;
    Get<SkinElementClone>()->isDragging = true;
    LiftOverNeighbours(GetObject());
}

void SkinOrderDragController::OnDrag(PointerEvent& event) {
    // Another pointer, or one with no place in the parent, moves nothing.
    auto place = dragger == event.pointer ? PlaceInParent(event) : std::nullopt;
    if (!place) return;
    int axis = Get<SkinElementClone>()->parentCloner->Horizontal() ? 0 : 1;
    glm::vec2 position = Get<Rectangle>()->Position();
    // A pointer going from 40 to 55 moves the clone by 15. With no earlier place the difference is
    // 0, so it does not jump.
    position[axis] += (*place - std::exchange(lastLocalPointer, place).value_or(*place))[axis];
    Get<Rectangle>()->SetPosition(position);
    // A quick hand passes several in one frame.
    for (size_t most = GetObject().Parent()->Children().size(); most > 0 && CheckSwap(axis); most--) Reflow();
}

void SkinOrderDragController::OnEndDrag(PointerEvent& event) {
    if (dragger == event.pointer) OnDisable();
}

std::optional<glm::vec2> SkinOrderDragController::PlaceInParent(const PointerEvent& event) const {
    return PlaceIn(*GetObject().Parent()->Get<Rectangle>(), event);
}

// Swaps with one direct neighbour at most. OnDrag repeats this with a layout in between, so that
// each comparison uses the new places, and stops after as many swaps as there are siblings.
bool SkinOrderDragController::CheckSwap(int axis) {
    // Counted to the right, or downwards.
    auto middle = [axis](const Object& object) {
        const Rect& local = object.Get<Rectangle>()->Local();
        // In a column, a position of -50 with a minimum of -20 and a size of 40 has its middle at
        // -50, which counts as 50 downwards.
        return (object.LocalPosition()[axis] + local.min[axis] + local.size[axis] / 2) * (axis == 0 ? 1.0f : -1.0f);
    };
    const auto& siblings = GetObject().Parent()->Children();
    int index = GetObject().SiblingIndex();
    for (int step : {1, -1}) {
        int other = index + step;
        if (other < 0 || other >= int(siblings.size()) || !siblings[size_t(other)]->Get<SkinElementClone>()) continue;
        // With the next middle at 120, a middle of 130 gives 10 and swaps. With the previous one
        // at 100, a middle of 90 gives -10 times -1 and swaps too. Equal middles do not.
        if ((middle(GetObject()) - middle(*siblings[size_t(other)])) * float(step) <= 0) continue;
        GetObject().SetSiblingIndex(other);
        return true;
    }
    return false;
}

void SkinOrderDragController::Reflow() {
    if (auto& cloner = Get<SkinElementClone>()->parentCloner) cloner->RepositionAllClones();
}

} // namespace lumora
