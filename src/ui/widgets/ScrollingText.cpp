#include "ui/widgets/ScrollingText.h"

#include "engine/ui/ScrollBar.h"
#include "ui/look/Look.h"
#include "ui/widgets/ScrollHelpers.h"

namespace lumora {

ScrollingText& ScrollingText::Create(std::string name, Rectangle& parent, const TextStyle& style, int mostLines) {
    Rectangle& place = Rectangle::Create(std::move(name), parent);
    auto& scrolling = place.GetObject().Add<ScrollingText>();
    scrolling.mostHeight = style.lineHeight * float(mostLines);

    Rectangle& window = Rectangle::Create("View", place).Fill();
    Look::AddPlate(window, 0, Look::none); // so that wheel and fingers reach it
    window.GetObject().Add<Clip>();
    scrolling.view = window.GetObject().Add<ScrollView>();

    Label& label = Look::AddText("Text", window, {}, style);
    label.Place().SetAnchors({0, 1}, {1, 1}).SetPivot({0.5f, 1}).SetPosition({0, 0}).SetSizeOffset({0, 0});
    label.GetObject().Add<FitContent>().height = true;
    scrolling.label = label;
    scrolling.view->SetContent(label.Place());

    ScrollBar& bar = Look::AddScrollBar(place);
    scrolling.view->AddBar(bar);
    bar.GetObject().Add<ScrollBarGaze>().scrollRect = window.GetObject();
    return scrolling;
}

bool ScrollingText::TakesKeys() const { return view->HiddenSize().y > 0 && CanInteract(); }

bool ScrollingText::OnMove(glm::ivec2 direction) {
    constexpr float step = 78;
    float hidden = view->HiddenSize().y, place = view->Normalised().y;
    float next = std::clamp(place + float(direction.y) * step / std::max(hidden, 1.0f), 0.0f, 1.0f);
    if (next == place) return false;
    view->SetNormalised({0, next});
    return true;
}

LayoutSize ScrollingText::Measure(int axis) const {
    if (axis == 0) return label->Measure(0);
    constexpr float fewestLines = 3;
    float height = std::min(label->SizeFor(Get<Rectangle>()->Size().x).y, mostHeight);
    return {std::min(height, fewestLines * label->Style().lineHeight), height, -1};
}

void ScrollingText::SetText(std::string_view words, bool fromStart) {
    Look::SetWords(*label, words);
    Get<Rectangle>()->MarkDirty();
    if (fromStart && GetObject().ActiveInScene()) view->SetNormalised({0, 1}, false);
}

} // namespace lumora
