#include "skin/elements/PanelsInReach.h"

#include "engine/graphics/Display.h"
#include "engine/scene/Tween.h"
#include "engine/ui/Canvas.h"
#include "foundation/ports/Quiz.h"
#include "skin/elements/SkinCanvasHolder.h"
#include "skin/elements/SkinElement.h"
#include "skin/pointers/SkinWayOut.h"
#include "ui/canvases/ScreenEdges.h"
#include "ui/look/DrawingOrder.h"

namespace lumora {

namespace {

/// The part of the window that the player's tools leave free, in pixels.
Rect FreeWindow() {
    glm::vec2 size = Display::Size(), taken = ScreenEdges::taken * size;
    return {{0, taken.y}, size - taken};
}

Rect SeenAt(const SkinElement& element) {
    auto corners = element.posTransform->WorldCorners();
    return {corners[0], glm::vec2(corners[2] - corners[0])};
}

bool Holds(const Rect& outer, const Rect& inner) {
    constexpr float hair = 1;
    return glm::all(glm::greaterThan(inner.min, outer.min - hair)) &&
           glm::all(glm::lessThan(inner.Max(), outer.Max() + hair));
}

/// The largest part around a close button that does not fill the window by itself.
SkinElement& PanelOf(SkinElement& close) {
    SkinElement* panel = &close;
    auto fills = [](const SkinElement& element) { return element.Size() == element.ReferenceSize(); };
    while (panel->parentElement && !fills(*panel->parentElement)) panel = panel->parentElement.Get();
    return *panel;
}

bool IsMoving(const SkinElement* element) {
    for (; element; element = element->parentElement.Get())
        if (Tween::Running(*element, "place") || Tween::Running(*element, "size")) return true;
    return false;
}

} // namespace

void PanelsInReach::AddTo(Object& canvas) {
    std::vector<Panel> found;
    for (auto* element : canvas.GetAllBelow<SkinElement>(true))
        if (IsCloseButton(*element)) found.push_back({PanelOf(*element), *element});
    if (!found.empty()) canvas.Add<PanelsInReach>().panels = std::move(found);
}

void PanelsInReach::LateUpdate() {
    Canvas& canvas = *Get<Canvas>();
    bool asks = Quiz::Get().IsQuestionOpen(), beforeQuestion = false;
    for (Panel& panel : panels) {
        bool shown = panel.element && panel.close && panel.close->GetObject().ActiveInScene();
        if (shown && !panel.shown && asks) panel.beforeQuestion = true;
        panel.shown = shown;
        panel.beforeQuestion &= shown && asks;
        beforeQuestion |= panel.beforeQuestion;
        if (shown && canvas.GetKind() == Canvas::Kind::Screen && !IsMoving(panel.element.Get())) Fit(panel);
    }
    // The canvas has got its place in the skin's own order already.
    canvas.sortingLayer = beforeQuestion ? SortingLayer::GUI : DrawingOrder::Skin.layer;
    if (beforeQuestion) canvas.order = Look::ScreenOrder::Question + 1;
}

std::vector<float> PanelsInReach::Situation(const Panel& panel) {
    const SkinElement& element = *panel.element;
    Rect free = FreeWindow();
    return {element.position.x, element.position.y, element.OuterSize().x, element.OuterSize().y,
            free.min.y,         free.size.x,        free.size.y,           element.ReferenceSize().x};
}

void PanelsInReach::Fit(Panel& panel) {
    constexpr float margin = 8;
    if (std::vector now = Situation(panel); std::exchange(panel.seen, now) == now) return;
    SkinElement& element = *panel.element;
    element.MoveAside({0, 0}, 1);
    Rect free = FreeWindow(), whole = SeenAt(element), close = SeenAt(*panel.close);
    // A drawer that is shut waits outside.
    if (Holds(free, close) || !free.Contains(whole.Centre())) return;
    glm::vec2 min = glm::min(whole.min, close.min) - margin, max = glm::max(whole.Max(), close.Max()) + margin;
    glm::vec2 part = free.size / (max - min);
    float scale = std::min({part.x, part.y, 1.0f});
    element.MoveAside({0, 0}, scale);
    whole = SeenAt(element), close = SeenAt(*panel.close);
    min = glm::min(whole.min, close.min) - margin, max = glm::max(whole.Max(), close.Max()) + margin;
    glm::vec2 way = glm::max(glm::min(free.Max() - max, 0.0f), free.min - min);
    element.MoveAside(way / Canvas::Of(element.GetObject())->Outermost().UnitScale(), scale);
}

} // namespace lumora
