#include "ui/dialogs/DialogVeil.h"

#include "engine/pointers/Pointers.h"

namespace lumora {

void DialogVeil::AddTo(Rectangle& canvas) {
    // In a headset the canvas lags behind the head a little, and the veil's edge must stay out of sight.
    constexpr float beyond = 4000;
    Rectangle& place = Rectangle::Create("Veil", canvas).Fill(-beyond, -beyond, -beyond, -beyond);
    Look::AddPlate(place, 0, Look::Hex(0, 0.7f)).pointerTarget = false;
    auto& self = canvas.GetObject().Add<DialogVeil>();
    self.veil = place.GetObject().Add<CanvasGroup>();
    self.veil->alpha = 0;
}

void DialogVeil::Update() {
    constexpr float comes = 0.3f, goes = 0.12f;
    // A notice without buttons leaves the view as it is: its reader goes on meanwhile.
    DialogPanel* top = nullptr;
    for (Object* child : GetObject().Children())
        if (auto* panel = child->Get<DialogPanel>(); panel && panel->IsShown() && panel->backButton) top = panel;
    // A panel that has just come is where it was the last time until this frame's layout.
    bool justCame = top != shown.Get();
    shown = top;
    if (top && justCame) return;
    // Once the veil is there, it stays as long as its panel: what lies behind may close meanwhile.
    if (top && top != before.Get() && !LiesOverPanels(*top)) top = nullptr;
    if (top == before.Get()) return;
    before = top;
    if (top) {
        veil->GetObject().SetSiblingIndex(0);
        veil->GetObject().SetSiblingIndex(top->GetObject().SiblingIndex() - 1);
    }
    veil->FadeTo(top ? 1 : 0, top ? comes : goes);
}

bool DialogVeil::LiesOverPanels(const DialogPanel& panel) const {
    const Camera* camera = Camera::Main();
    bool onScreen = Get<Canvas>()->GetKind() == Canvas::Kind::Screen;
    auto corners = panel.Get<Rectangle>()->WorldCorners();
    auto isPanel = [&](const PointerHit& hit) {
        return hit.canvas && hit.sortingLayer >= int(SortingLayer::Skin) && hit.object != &panel.GetObject() &&
               !hit.object->IsBelow(panel.GetObject());
    };
    if (!onScreen && !camera) return false;
    glm::vec3 eye = onScreen ? glm::vec3(0) : camera->GetObject().Position();
    // The corners, the middles of the sides and the centre: a narrow panel may only look out at one side.
    for (float across : {0.0f, 0.5f, 1.0f})
        for (float up : {0.0f, 0.5f, 1.0f}) {
            glm::vec3 point = corners[0] + across * (corners[3] - corners[0]) + up * (corners[1] - corners[0]);
            auto hits =
                onScreen ? Pointers::Get().AllAt(point) : Pointers::Get().AllAlong({eye, Normalised(point - eye)});
            if (std::ranges::any_of(hits, isPanel)) return true;
        }
    return false;
}

} // namespace lumora
