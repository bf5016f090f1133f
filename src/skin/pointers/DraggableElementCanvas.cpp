/*
 * Puts an element on a canvas of its own and moves it there. On a screen a drag shifts the
 * rectangle. In the world the first drag records the canvas's pose relative to the direction of
 * the element, later drags change only that direction, and the pose is rebuilt from both before
 * each render. A change of node ends this.
 */
#include "skin/pointers/DraggableElementCanvas.h"

#include "engine/scene/World.h"
#include "engine/ui/Canvas.h"
#include "skin/elements/SkinElement.h"
#include "state/skin/SkinEvents.h"
#include "ui/canvases/FollowWithInterval.h"

namespace lumora {

void DraggableElementCanvas::Wrap(SkinElement& element, FollowWithInterval& parentFollow) {
    Object& object = element.GetObject();
    // As large as the parent, so that the element keeps the place that its author gave it.
    Object& wrapper = Rectangle::Create("DraggableCanvas-" + element.skin_id, *object.Parent()).Fill().GetObject();
    // The index must be read while the element is still among its old siblings.
    wrapper.SetSiblingIndex(object.SiblingIndex());
    object.SetParent(&wrapper, false);

    wrapper.Add<Canvas>().OverrideSorting(true);
    auto& draggable = wrapper.Add<DraggableElementCanvas>();
    draggable.element = element;
    draggable.parentFollow = parentFollow;
    // This ends the writing of the pose, and the next drag in the world takes hold afresh.
    SkinEvents::RegisterElementEvent(draggable, "nodechanged", "draggablecanvas", [&draggable] {
        draggable.hasBeenDragged = false;
        draggable.beforeRender.End();
    });
}

/// Over all of the canvas that it came from.
void DraggableElementCanvas::LateUpdate() {
    Canvas& canvas = *Get<Canvas>();
    canvas.sortingLayer = canvas.Outermost().sortingLayer;
    canvas.order = canvas.Outermost().order;
}

void DraggableElementCanvas::Drag(glm::vec2 turn, glm::vec2 pixels) {
    // Only the pixels count here: 30 pixels at a unit scale of 1.5 move it by 20 units.
    if (Canvas& outermost = Get<Canvas>()->Outermost(); outermost.GetKind() != Canvas::Kind::World)
        return void(Get<Rectangle>()->SetPosition(Get<Rectangle>()->Position() + pixels / outermost.UnitScale()));
    Camera* camera = Camera::Main();
    if (!camera || !element) return;
    // The pose is taken once; after that, turns add up in the direction.
    if (!std::exchange(hasBeenDragged, true)) TakeHold(camera->GetObject());
    direction += turn;
    direction.x = std::clamp(direction.x, -89.0f, 89.0f);
}

void DraggableElementCanvas::TakeHold(const Object& head) {
    glm::vec3 angles = EulerAngles(LookRotation(element->GetObject().Position() - head.Position()));
    direction = {WrapSigned(angles.x), angles.y};
    // Undoing the direction's rotation leaves a pose that holds for any direction.
    // ApplyBeforeRenderPose multiplies by the direction again, so with no turn the canvas comes
    // out where it was and does not jump.
    glm::quat back = glm::inverse(Euler(direction.x, direction.y, 0));
    seenPosition = back * (GetObject().Position() - head.Position());
    seenRotation = back * GetObject().Rotation();
    // With the pivots: before the first camera draws.
    constexpr int order = 0;
    beforeRender = World::Get().At(
        Stage::Render, [this] { ApplyBeforeRenderPose(); }, order);
}

void DraggableElementCanvas::ApplyBeforeRenderPose() {
    Camera* camera = Camera::Main();
    if (!camera || !ActiveAndEnabled()) return;
    if (Get<Canvas>()->Outermost().GetKind() != Canvas::Kind::World) {
        // When the headset was taken off, a direction around the viewer has no meaning: the canvas lies on the screen.
        GetObject().SetLocalRotation(Euler(0, 0, 0));
        Get<Rectangle>()->Fill().SetDepth(0);
        hasBeenDragged = false;
        return beforeRender.End();
    }
    // The parent takes its pose first. This canvas lies below it, so a later move of the parent
    // would carry it away from the place written here.
    if (parentFollow && parentFollow->Enabled()) parentFollow->ApplyBeforeRenderPose();
    glm::quat towards = Euler(direction.x, direction.y, 0);
    GetObject().SetRotation(towards * seenRotation);
    GetObject().SetPosition(camera->GetObject().Position() + towards * seenPosition);
}

} // namespace lumora
