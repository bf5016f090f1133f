/*
 * Turns pointer movement into a turn of a whole canvas or of one wrapped element.
 * InitDragToReposition wraps elements and adds the handles; a handle then measures the angle
 * between successive pointer rays in OnDrag. When a canvas drag ends, the pose reached is stored
 * as offsets to the pose that following alone would give.
 */
#include "skin/pointers/DragToReposition.h"

#include "skin/elements/SkinElement.h"

namespace lumora {

namespace {

/// Pitch and yaw.
glm::vec2 TurnBetween(glm::vec3 from, glm::vec3 to) {
    // A zero vector means that no direction is known, as with lastDir at the start.
    if (from == glm::vec3(0) || to == glm::vec3(0)) return glm::vec2(0);
    auto pitch = [](glm::vec3 way) { return -glm::degrees(std::asin(std::clamp(way.y, -1.0f, 1.0f))); };
    auto yaw = [](glm::vec3 way) { return glm::degrees(std::atan2(way.x, way.z)); };
    // Upward is negative pitch: way.y = 0.5 gives -30. A yaw going from 179 to -179 differs by
    // -358, which wraps to 2.
    return {pitch(to) - pitch(from), WrapSigned(yaw(to) - yaw(from))};
}

/// For pitch and yaw: 1 when a drag may change the angle, 0 when the canvas is fixed to the view.
glm::vec2 FreeAxes(const FollowWithInterval& follow) {
    auto free = [](auto mode) { return mode == FollowWithInterval::FollowMode::View ? 0.0f : 1.0f; };
    return {free(follow.GetSettings().tiltFollowMode), free(follow.GetSettings().panFollowMode)};
}

} // namespace

void InitDragToReposition(FollowWithInterval& follow) {
    // Outer ones come first.
    for (SkinElement* element : follow.GetObject().GetAllBelow<SkinElement>(true)) {
        // Wrapping comes first, so that a handle on the same element finds its own new canvas
        // above it.
        if (element->advanced.css_classes.contains("draggable")) DraggableElementCanvas::Wrap(*element, follow);
        if (element->advanced.css_classes.contains("draghandle") && FreeAxes(follow) != glm::vec2(0))
            element->GetObject().Add<DragToReposition>(follow,
                                                       element->GetObject().GetAbove<DraggableElementCanvas>(true));
    }
}

void DragToReposition::OnDisable() {
    if (std::exchange(dragger, {})) LeaveOffsets();
}

void DragToReposition::OnPotentialDrag(PointerEvent& event) {
    event.useDragThreshold = false;
    // The first turn is counted from the place of the press.
    if (!dragger) lastDir = event.ray.direction;
}

void DragToReposition::OnBeginDrag(PointerEvent& event) {
    if (dragger || !follow || event.button != MouseButton::Left) return;
    dragger = event.pointer;
    if (!draggable) follow->isDragging = true;
}

void DragToReposition::OnDrag(PointerEvent& event) {
    if (dragger != event.pointer || !follow) return;
    glm::vec2 turn = TurnBetween(std::exchange(lastDir, event.ray.direction), event.ray.direction);
    if (draggable)
        draggable->Drag(turn, event.delta);
    else if (follow->Enabled())
        TurnPivot(turn * FreeAxes(*follow));
}

void DragToReposition::OnEndDrag(PointerEvent& event) {
    if (dragger == event.pointer) OnDisable();
}

void DragToReposition::TurnPivot(glm::vec2 turn) {
    // The pitch is wrapped before the clamp, so that 350 counts as -10 and not as 89.
    glm::vec3 angles = EulerAngles(follow->GetObject().Rotation());
    // Beyond the pole the canvas would be upside down.
    float pitch = std::clamp(WrapSigned(angles.x) + turn.x, -89.0f, 89.0f);
    follow->GetObject().SetRotation(Euler(pitch, angles.y + turn.y, angles.z));
}

void DragToReposition::LeaveOffsets() {
    // The flag is set only for drags of the whole canvas, so dragging a single element ends here.
    if (!follow || !std::exchange(follow->isDragging, false)) return;
    if (!follow->Enabled() || !follow->GetSettings().allowRotation) return;
    glm::vec3 dragged = EulerAngles(follow->GetObject().Rotation());
    // With both offsets at 0, the update gives the undragged pose to measure from. A dragged yaw
    // of 30 over a base of 350 differs by -320, which wraps to an offset of 40. The second update
    // applies the offsets.
    follow->panDragOffset = follow->tiltDragOffset = 0;
    follow->UpdateCanvasRotation(false);
    glm::vec3 base = EulerAngles(follow->GetObject().Rotation());
    follow->tiltDragOffset = WrapSigned(dragged.x - base.x) * FreeAxes(*follow).x;
    follow->panDragOffset = WrapSigned(dragged.y - base.y) * FreeAxes(*follow).y;
    follow->UpdateCanvasRotation(false);
}

} // namespace lumora
