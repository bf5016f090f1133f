#include "skin/elements/SkinSortingOrder.h"

#include "skin/elements/SkinCanvasHolder.h"
#include "skin/elements/SkinElement.h"

namespace lumora {

int SkinSortingOrder::Compute(float distance) {
    constexpr float farthest = 300, stepsPerMetre = 100;
    return int(std::nearbyint((farthest - std::clamp(distance, 0.0f, farthest)) * stepsPerMetre));
}

int SkinSortingOrder::CanvasOrder(float distance, int rank) {
    constexpr int ranks = 1000;
    return Compute(distance) * ranks + std::min(rank, ranks - 1);
}

void SkinSortingOrder::ReorderSiblingsByZindex(SkinElement& parent) {
    auto children = parent.childElements;
    std::erase(children, nullptr);
    auto zindex = [](auto& child) { return child->advanced.zindex; };
    if (std::ranges::is_sorted(children, {}, zindex)) return;
    std::ranges::stable_sort(children, {}, zindex);
    for (auto& child : children) child->GetObject().MoveToLastSibling();
}

void SkinSortingOrder::RefreshElementDistance(SkinElement& element) {
    SkinCanvasHolder* holder = element.rootCanvasHolder.Get();
    float distance = element.advanced.css_vr_styles.distance;
    auto* canvas = element.Get<Canvas>();
    if (!holder || !element.parentElement || (distance <= 0 && !canvas)) return;
    if (!canvas) canvas = &element.GetObject().Add<Canvas>();
    canvas->OverrideSorting(distance > 0 && std::abs(distance - holder->canvasDistance) > 0.005f);
    canvas->sortingLayer = holder->GetCanvas().sortingLayer;
    canvas->order = CanvasOrder(distance, 0);
}

} // namespace lumora
