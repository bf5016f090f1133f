#include "skin/types/SkinElementScrollArea.h"

#include "engine/ui/Graphic.h"
#include "engine/ui/ScrollBar.h"
#include "foundation/edition/LumoraConfig.h"
#include "foundation/values/ColourText.h"
#include "skin/elements/SkinElement.h"
#include "skin/types/PlacedWithin.h"
#include "skin/types/SkinElementCloner.h"
#include "ui/widgets/ScrollHelpers.h"

namespace lumora {

void SkinElementScrollArea::InitElement() {
    SkinElement& element = Element();
    Rectangle& frame = element.AddGraphic("ScrollArea");
    Object& viewport = Rectangle::Create("Viewport", frame).Fill().GetObject();
    viewport.Add<Clip>();
    viewport.Add<Plate>().SetTint(Colour(0));
    view = viewport.Add<ScrollView>();
    viewport.Add<ScrollWatcher>();
    Rectangle& content = Rectangle::Create("Scrolled", viewport).Pin({0, 1}, {0, 0}, frame.Size());
    view->SetContent(content);
    element.Content().GetObject().SetParent(&content.GetObject(), false);
    element.Content().Pin({0, 1}, {0, 0}, frame.Size());

    for (int axis : {0, 1}) {
        ReadAxis(axis);
        if (axes[size_t(axis)].mode != BarMode::None) AddBar(axis, frame);
    }
    view->horizontal = axes[0].mode != BarMode::None;
    view->vertical = axes[1].mode != BarMode::None;
    for (auto& child : element.childElements)
        if (child) child->onContentSizeChanged.Add(*this, [this] { ContentChanged(); });
}

void SkinElementScrollArea::ReadAxis(int axis) {
    const ElementProperties& properties = Element().elementDict;
    Axis& read = axes[size_t(axis)];
    const std::string& bar = properties.GetDictString(axis == 0 ? "horscrollbar" : "vertscrollbar");
    read.mode = bar == "yes" ? BarMode::Always : bar == "auto" ? BarMode::Auto : BarMode::None;

    // Older skins have one switch for both ways, and pixels.
    std::string key = axis == 0 ? "innerwidth" : "innerheight";
    const std::string& unit = properties.GetDictString(key + "unit");
    if (unit == "auto" || (unit.empty() && properties.GetSwitch("innersizeauto"))) return;
    read.inner = properties.GetDictString(properties.Has(key + "v7") ? key + "v7" : key);
    if (!read.inner.empty()) read.inner += unit == "percentage" ? "%" : unit == "rawcss" ? "" : "px";
}

void SkinElementScrollArea::AddBar(int axis, Rectangle& frame) {
    auto colour = [this](const char* key) { return GetColorFromString(Element().elementDict.GetDictString(key)); };
    Rectangle& track = Rectangle::Create(axis == 0 ? "ScrollbarHorizontal" : "ScrollbarVertical", frame);
    track.GetObject().Add<Plate>().SetTint(colour("scrollbarbackground"));
    axes[size_t(axis)].track = track;

    // The view hides this object while everything fits, but the track may stay.
    Object& object = Rectangle::Create("Bar", track).Fill().GetObject();
    object.Add<Plate>().SetTint(Colour(0));
    Rectangle& head = Rectangle::Create("Handle", object).Fill();
    head.GetObject().Add<Plate>().SetTint(colour("scrollbarforeground"));
    auto& bar = object.Add<ScrollBar>();
    bar.SetHead(head, axis == 1);
    view->AddBar(bar);
    object.Add<ScrollBarGaze>().scrollRect = view->GetObject();
    if (axis == 1 && LumoraConfig::Get().scrollAreaVerticalScrollbarWorkaround)
        bar.onMoved.Add(*this, [this](float place) {
            Rectangle& content = *view->Content();
            if (float hidden = view->HiddenSize().y; hidden > 0)
                content.SetPosition({content.Position().x, (1 - place) * hidden});
        });
}

void SkinElementScrollArea::LateUpdate() {
    if (!view) return;
    if (std::exchange(changed, false)) UpdateContentSize();
    for (auto& cloner : cloners)
        if (cloner) cloner->KeepNear(*view->Get<Rectangle>());
}

void SkinElementScrollArea::UpdateContentSize() {
    SkinElement& element = Element();
    cloners.clear();
    for (SkinElementCloner* cloner : element.Content().GetObject().GetAllBelow<SkinElementCloner>(true))
        if (cloner->GetObject().GetAbove<SkinElementScrollArea>(true) == this) cloners.push_back(cloner);

    // Children are anchored in a box that does not grow with them: otherwise each measurement would move them again.
    glm::vec2 inner = element.Size();
    for (int axis : {0, 1})
        if (auto& length = axes[size_t(axis)].inner; !length.empty())
            inner[axis] = std::max(element.ParseCSSValue(length, inner[axis]), 0.0f);
    element.Content().Pin({0, 1}, {0, 0}, inner);

    glm::vec2 low{0}, high{0};
    if (axes[0].inner.empty() || axes[1].inner.empty()) Measure(element, low, high);
    if (!axes[0].inner.empty()) low.x = 0, high.x = inner.x;
    if (!axes[1].inner.empty()) low.y = -inner.y, high.y = 0;

    glm::vec2 seen = PlaceBars(high - low), size = glm::max(high - low, seen), hidden = size - seen;
    // A wheel that has moved a gap under the pointer goes on scrolling, and does not zoom.
    bool scrolls = (view->horizontal && hidden.x > 0.5f) || (view->vertical && hidden.y > 0.5f);
    view->Get<Plate>()->pointerTarget = scrolls || !element.advanced.permeable;
    // Content that is smaller than the area is placed by the author's alignment.
    glm::vec2 align = AnchorPoint(element.elementDict.GetDictInt("alignment")), spare = size - (high - low);
    element.Content().SetPosition({align.x * spare.x - low.x, (align.y - 1) * spare.y - high.y});
    glm::vec2 scrolled = view->Content()->Position();
    view->Content()->Pin({0, 1}, glm::clamp(scrolled, {-hidden.x, 0}, {0, hidden.y}), size);
}

/// An element's box as its author has scaled it, so that nothing moves when it grows under a pointer.
static Rect AuthoredBox(const SkinElement& element) {
    const ElementAppearance& look = element.appearance;
    Rect box = element.posTransform->Local();
    glm::vec2 scale = glm::abs(glm::vec2(look.default_scalex, look.default_scaley));
    if (scale.x == 0 || scale.y == 0) return box; // it is to grow later
    return {box.min + box.size * AnchorPoint(look.center) * (1.0f - scale), box.size * scale};
}

void SkinElementScrollArea::Measure(const SkinElement& parent, glm::vec2& low, glm::vec2& high) const {
    for (auto& child : parent.childElements) {
        // Only an element's own switch counts: the area may be hidden as a whole, and clones are hidden while they are
        // out of sight.
        if (!child || !child->GetObject().Active() || (child->parentClone && !child->parentClone->OnPage())) continue;
        const Rectangle& place = *child->posTransform;
        if (place.Size().x > 0 || place.Size().y > 0) {
            Rect box = BoundsOf(AuthoredBox(*child), PlacedWithin(place.GetObject(), Element().Content().GetObject()));
            low = glm::min(low, box.min);
            high = glm::max(high, box.Max());
        }
        if (!child->appearance.mask && !child->Get<SkinElementScrollArea>()) Measure(*child, low, high);
    }
}

glm::vec2 SkinElementScrollArea::PlaceBars(glm::vec2 needed) {
    float thickness = std::clamp(Element().elementDict.GetDictFloat("scrollbarswidth"), 0.0f, 1000.0f);
    // What the bar of the other axis takes from each length. One bar may make the other one needed.
    glm::vec2 taken{0};
    for (int axis : {0, 1, 0}) {
        Axis& own = axes[size_t(axis)];
        bool overflows = needed[axis] > Element().Size()[axis] - taken[axis] + 0.5f;
        bool shown = own.mode == BarMode::Always || (own.mode == BarMode::Auto && overflows);
        taken[1 - axis] = shown ? thickness : 0;
        if (own.track) own.track->GetObject().SetActive(shown);
    }
    glm::vec2 seen = view->Get<Rectangle>()->Fill(0, taken.y, taken.x, 0).Size();
    if (axes[0].track) axes[0].track->Pin({0, 0}, {0, 0}, {seen.x, thickness});
    if (axes[1].track) axes[1].track->Pin({1, 1}, {0, 0}, {thickness, seen.y});
    return seen;
}

} // namespace lumora
