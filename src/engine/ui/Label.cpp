/*
 * Lays out a label's text on demand for the current width of its rectangle, and answers painting,
 * links, places in the text and the caret from that one layout. Changes of text or style go
 * through SetAnew, which drops what was worked out and marks the rectangle as dirty, so that
 * layout groups measure again.
 */
#include "engine/ui/Graphic.h"

#include <ranges>

namespace lumora {

void Label::Paint(CanvasPainter& painter) {
    if (text.empty()) return;
    // The first shadow in the list is added last, just before the text.
    for (auto& shadow : shadows | std::views::reverse) painter.AddTextShadow(Layout(), Origin(), shadow);
    painter.AddText(Layout(), Origin(), tint);
}

// The height is measured at the width that the rectangle has now, so the horizontal axis must be
// arranged first. A label may be squeezed to no width, but not below its height.
LayoutSize Label::Measure(int axis) const {
    if (axis == 0) return {0, SizeFor(0).x, -1};
    float height = SizeFor(Place().Size().x).y;
    return {height, height, -1};
}

void Label::SetText(std::string_view newText) {
    if (text == newText) return;
    text = newText;
    SetAnew();
}

void Label::SetStyle(TextStyle newStyle) {
    if (style == newStyle) return;
    style = std::move(newStyle);
    SetAnew();
}

void Label::SetAlignment(AlignX x, AlignY y) {
    vertical = y;
    style.align = x;
    SetAnew();
}

void Label::SetWeight(FontWeight weight) {
    if (style.weight == weight) return;
    style.weight = weight;
    SetAnew();
}

void Label::SetShadows(std::vector<TextShadow> newShadows) {
    if (shadows == newShadows) return;
    shadows = std::move(newShadows);
    // Shadows have no part in the measured size, so the layout stays.
    Changed();
}

void Label::SetAnew() {
    layout.reset();
    measuredWidth = -1;
    Changed();
    Place().MarkDirty();
}

glm::vec2 Label::SizeFor(float width) const {
    // Groups ask for width 0 as well as the real one. Such a question is remembered apart, so it
    // doesn't throw away the layout in use.
    if (layout && layoutWidth == width) return layout->Size();
    if (measuredWidth != width) {
        measured = TextLayout(text, style, width).Size();
        measuredWidth = width;
    }
    return measured;
}

const TextLayout& Label::Layout() const {
    float width = Place().Size().x;
    if (!layout || layoutWidth != width) {
        layout = std::make_unique<TextLayout>(text, style, width);
        layoutWidth = width;
    }
    return *layout;
}

/// Where the text begins in the rectangle. In a rectangle without a size, the text grows around the pivot.
glm::vec2 Label::Origin() const {
    const Rect& place = Place().Local();
    glm::vec2 free = place.size - Layout().Size();
    if (place.size.x > 0) free.x = 0; // the lines have their places, also those that stand out
    // Text 80 wide in a rectangle of width 0 has -80 free, so centred it begins 40 left of the
    // pivot.
    float left = style.align == AlignX::Centre ? free.x / 2 : style.align == AlignX::Right ? free.x : 0;
    float above = vertical == AlignY::Middle ? free.y / 2 : vertical == AlignY::Bottom ? free.y : 0;
    return {place.min.x + left, place.Max().y - above};
}

// The layout counts from the text's origin, so places are shifted by it on the way in and back on
// the way out.
std::string Label::LinkAt(glm::vec2 local) const { return Layout().LinkAt(local - Origin()); }
size_t Label::IndexAt(glm::vec2 local) const { return Layout().IndexAt(local - Origin()); }
Rect Label::CaretAt(size_t index) const {
    Rect caret = Layout().CaretAt(index);
    return {caret.min + Origin(), caret.size};
}
std::vector<Rect> Label::BoxesOf(size_t start, size_t end) const {
    auto boxes = Layout().BoxesOf(start, end);
    for (Rect& box : boxes) box.min += Origin();
    return boxes;
}

} // namespace lumora
