#include "ui/look/ButtonTip.h"

#include "engine/ui/Canvas.h"
#include "ui/canvases/CanvasGroupFader.h"
#include "ui/look/Look.h"

namespace lumora {

void ButtonTip::SetWords(std::string_view newWords) {
    words = newWords;
    if (plate) Look::SetWords(*plate->GetBelow<Label>(true), words);
}

void ButtonTip::OnDisable() { Hide(); }
void ButtonTip::OnPointerEnter(PointerEvent&) { Wait(); }
void ButtonTip::OnPointerExit(PointerEvent&) { Hide(); }
void ButtonTip::OnSelect() { Wait(); }
void ButtonTip::OnDeselect() { Hide(); }

void ButtonTip::Wait() {
    constexpr double patience = 0.6;
    waiting.Stop();
    if (!words.empty()) waiting = After(patience, [this] { Show(); });
}

void ButtonTip::Show() {
    constexpr float height = 36, side = 14;
    if (!plate) {
        LineLayout& row = Look::AddRow("Tip", *Get<Rectangle>());
        plate = row.GetObject();
        plate->SetActive(false);
        row.padding = {side, 0, side, 0};
        plate->Add<FitContent>().width = true;
        plate->Add<LayoutElement>().ignore = true;
        Rectangle& place = row.Get<Rectangle>()->SetSizeOffset({0, height});
        Look::AddSmallPlate(place).pointerTarget = false;
        Look::AddText("Text", place, words, Look::name);
        // Above everything beside the button.
        auto& canvas = plate->Add<Canvas>();
        canvas.sortingLayer = Canvas::Of(GetObject())->sortingLayer;
        canvas.order = Canvas::Of(GetObject())->order + 1;
        canvas.OverrideSorting(true);
    }
    CanvasGroupFader::ShowPanel(*plate);
    Place();
}

/// Places the plate above the button, or below it at the upper edge of the canvas, and never beyond the sides. A list
/// hides what is beyond its own edges.
void ButtonTip::Place() {
    constexpr float gap = 8, margin = 8;
    Rectangle &place = *plate->Get<Rectangle>(), &button = *Get<Rectangle>();
    place.LayOutNow();
    Object& canvas = Canvas::Of(GetObject())->Outermost().GetObject();
    auto* list = GetObject().GetAbove<Clip>();
    const Object& around = list ? list->GetObject() : canvas;
    const Rect& seen = around.Get<Rectangle>()->Local();
    glm::vec2 low = canvas.ToLocal(around.ToWorld({seen.min, 0})),
              high = canvas.ToLocal(around.ToWorld({seen.Max(), 0}));
    glm::vec2 top = canvas.ToLocal(GetObject().ToWorld({button.Local().Centre().x, button.Local().Max().y, 0}));
    bool hangs = below || top.y + gap + place.Size().y > high.y;
    float half = place.Size().x / 2 + margin;
    float aside = std::clamp(top.x, low.x + half, std::max(low.x + half, high.x - half)) - top.x;
    // In the world a canvas has no edges.
    if (!list && canvas.Get<Canvas>()->GetKind() == Canvas::Kind::World) {
        hangs = below;
        aside = 0;
    }
    glm::vec2 edge{0.5f, hangs ? 0 : 1};
    place.SetAnchors(edge, edge).SetPivot({0.5f, 1 - edge.y}).SetPosition({aside, hangs ? -gap : gap});
}

void ButtonTip::Hide() {
    waiting.Stop();
    if (plate) CanvasGroupFader::HidePanel(*plate);
}

} // namespace lumora
