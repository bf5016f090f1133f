/*
 * Darkens what lies behind a medium, either with one plate at the back of a screen canvas or with
 * six walls that form a cube around an object. Both forms are built from veils that fade in
 * through a canvas group, and Leave finds these groups again to fade them out. Only the screen
 * form has a Rectangle beside the component, and Leave tells the two apart by that.
 */
#include "media/overlays/OverlayBackdrop.h"

#include "ui/look/Look.h"
#include "xr/pointing/GazeControl.h"

namespace lumora {

static const Colour dark(0, 0, 0, 0.7f);

static void FadeIn(Rectangle& veil) {
    auto& group = veil.GetObject().Add<CanvasGroup>();
    group.alpha = 0;
    group.FadeTo(1, 0.3f);
}

/// Plates have soft edges, which would be visible as lines where the walls meet.
static MeshPtr WallWithHardEdges(float side) {
    Mesh::Data data{.attributes = {3}, .indices = Mesh::Quad()->Indices()};
    for (glm::vec3 corner : Mesh::Quad()->Points())
        for (int axis = 0; axis < 3; axis++) data.vertices.push_back(side * corner[axis]);
    return std::make_shared<Mesh>(std::move(data));
}

OverlayBackdrop& OverlayBackdrop::OnScreen(Canvas& canvas) {
    Rectangle& place = Rectangle::Create("Backdrop", canvas.GetObject()).Fill();
    // The first sibling is drawn first, so the rest of the canvas covers the plate.
    place.GetObject().SetSiblingIndex(0);
    Look::AddPlate(place, 0, dark).pointerTarget = true;
    FadeIn(place);
    return place.GetObject().Add<OverlayBackdrop>();
}

OverlayBackdrop& OverlayBackdrop::Around(Object& middle, float distance) {
    constexpr float side = 1000;
    Object& room = Object::Create("Backdrop", middle);
    MeshPtr mesh = WallWithHardEdges(side);
    auto colour = std::make_shared<Material>("colour");
    for (glm::vec2 angles : {glm::vec2(0, 0), {0, 90}, {0, 180}, {0, 270}, {90, 0}, {-90, 0}}) {
        // A wall is 2 * distance metres wide, so that the six meet at their edges: at a distance
        // of 5 the scale is 0.01, and 1000 units make 10 metres.
        Rectangle& wall = Canvas::CreateInWorld("Wall", glm::vec2(side), 2 * distance / side, &room);
        glm::quat turn = Euler(angles.x, angles.y, 0);
        wall.GetObject().SetLocalRotation(turn);
        wall.GetObject().SetLocalPosition(turn * glm::vec3(0, 0, distance));
        wall.Get<Canvas>()->sortingLayer = SortingLayer::GUI;
        wall.Get<Canvas>()->order = Look::ScreenOrder::Remote - 1;
        Rectangle& veil = Rectangle::Create("Veil", wall).Fill();
        auto& plane = veil.GetObject().Add<MeshGraphic>();
        plane.SetMesh(mesh, colour);
        plane.SetTint(dark);
        FadeIn(veil);
    }
    return room.Add<OverlayBackdrop>();
}

void OverlayBackdrop::Leave() {
    constexpr float seconds = 0.5f;
    bool onScreen = Get<Rectangle>();
    Object& holder = onScreen ? Canvas::CreateOnScreen("Afterglow", Look::ScreenOrder::Remote).GetObject()
                              : Object::Create("Afterglow");
    if (onScreen) holder.Get<Canvas>()->sortingLayer = SortingLayer::GUI;
    // Under a holder of its own, the backdrop can go on fading when the object it was made under
    // ends.
    GetObject().SetParent(&holder, !onScreen);
    if (onScreen) Get<Rectangle>()->Fill();
    for (CanvasGroup* veil : holder.GetAllBelow<CanvasGroup>()) {
        veil->blocksRays = false;
        // The end of a fade destroys the holder, and the backdrop with it.
        veil->FadeTo(0, seconds, [&holder] { holder.Destroy(); });
    }
}

void OverlayBackdrop::OnPointerClick(PointerEvent& event) {
    if (event.button == MouseButton::Left && event.pointer != PointerId::Gaze) onClick();
}

void OverlayBackdrop::OnPointerEnter(PointerEvent& event) {
    if (event.pointer != PointerId::Gaze) return;
    GazeControl::SetGazeObject(GetObject(), {}, nullptr, {});
    GazeControl::OverrideProgress(GetObject(), 0);
}

} // namespace lumora
