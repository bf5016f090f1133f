#pragma once

#include "engine/pointers/Pointer.h"
#include "skin/pointers/DraggableElementCanvas.h"
#include "ui/canvases/FollowWithInterval.h"

#include <optional>

namespace lumora {

/// Call this once the elements below this pivot are set up. Elements of the class "draggable" can be dragged out of
/// their canvas; those of the class "draghandle" move that element, or else the whole canvas.
void InitDragToReposition(FollowWithInterval& follow);

/// A handle: its target moves around the viewer by the angle through which the pointer has turned.
class DragToReposition : public Component, public PointerDrag {
public:
    DragToReposition(FollowWithInterval& follow, DraggableElementCanvas* draggable)
        : follow(follow), draggable(draggable) {}

    void OnDisable() override;
    void OnPotentialDrag(PointerEvent& event) override;
    void OnBeginDrag(PointerEvent& event) override;
    void OnDrag(PointerEvent& event) override;
    void OnEndDrag(PointerEvent& event) override;

private:
    void TurnPivot(glm::vec2 turn);
    /// The canvas stays where the drag ended, and keeps that offset while it follows the view.
    void LeaveOffsets();

    Ref<FollowWithInterval> follow;
    Ref<DraggableElementCanvas> draggable;
    /// The pointer that drags; a second one does not.
    std::optional<int> dragger;
    glm::vec3 lastDir{0};
};

} // namespace lumora
