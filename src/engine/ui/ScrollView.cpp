#include "engine/ui/ScrollView.h"

#include "engine/base/Clock.h"
#include "engine/pointers/Pointers.h"
#include "engine/ui/PointerPlace.h"
#include "engine/ui/ScrollBar.h"

namespace lumora {

void ScrollView::OnDisable() {
    dragger.reset();
    speed = glm::vec2(0);
}

void ScrollView::OnPotentialDrag(PointerEvent&) { speed = glm::vec2(0); }

void ScrollView::OnBeginDrag(PointerEvent& event) {
    auto place = PlaceIn(*Get<Rectangle>(), event);
    if (dragger || !place || event.button != MouseButton::Left) return;
    dragger = event.pointer;
    last = *place;
}

void ScrollView::OnDrag(PointerEvent& event) {
    auto place = PlaceIn(*Get<Rectangle>(), event);
    if (dragger != event.pointer || !place) return;
    glm::vec2 way = Allowed(*place - std::exchange(last, *place));
    moved += way;
    MoveBy(way);
}

void ScrollView::OnEndDrag(PointerEvent& event) {
    if (dragger == event.pointer) dragger.reset();
}

void ScrollView::OnPointerScroll(PointerEvent& event) {
    speed = glm::vec2(0);
    // The wheel moves a view sideways when that is the only way it can move.
    glm::vec2 notches = event.scroll;
    if (!vertical && notches.x == 0) notches.x = -notches.y;
    MoveBy(Allowed(-notches * wheelStep));
}

void ScrollView::Update() {
    MoveBy({0, 0}); // content that has become shorter comes back into sight
    Glide();
    RevealSelected();
    ShowBars();
}

void ScrollView::Glide() {
    constexpr float slowingDown = 3, slowest = 5;
    float seconds = float(Time::UnscaledDelta());
    if (seconds <= 0) return;
    if (dragger) {
        // The speed of about the last tenth of a second: one still frame before letting go does not stop it.
        speed = glm::mix(speed, std::exchange(moved, glm::vec2(0)) / seconds, std::min(1.0f, seconds * 15));
        return;
    }
    speed *= std::exp(-slowingDown * seconds);
    if (glm::length(speed) < slowest || !MoveBy(speed * seconds)) speed = glm::vec2(0);
}

void ScrollView::RevealSelected() {
    Object* selected = Pointers::Exists() ? Pointers::Get().Selected() : nullptr;
    if (lastSelected == selected) return;
    lastSelected = selected;
    if (!selected || !content || !selected->IsBelow(content->GetObject())) return;
    if (auto* item = selected->Get<Rectangle>()) Reveal(*item);
}

void ScrollView::ShowBars() {
    glm::vec2 hidden = HiddenSize(), seen = Get<Rectangle>()->Size(), place = Normalised();
    for (auto& bar : bars) {
        if (!bar) continue;
        int axis = bar->Vertical() ? 1 : 0;
        bar->GetObject().SetActive(hidden[axis] > 0);
        if (hidden[axis] > 0) bar->Show(place[axis], seen[axis] / (seen[axis] + hidden[axis]));
    }
}

void ScrollView::SetContent(Rectangle& newContent) { content = newContent; }

void ScrollView::AddBar(ScrollBar& bar) {
    bars.push_back(bar);
    bar.onMoved.Add(*this, [this, isVertical = bar.Vertical()](float place) {
        glm::vec2 way{0};
        way[isVertical] = (Normalised()[isVertical] - place) * HiddenSize()[isVertical];
        speed = glm::vec2(0);
        MoveBy(way);
    });
}

glm::vec2 ScrollView::Corner() const {
    glm::vec2 anchor = glm::mix(content->AnchorMin(), content->AnchorMax(), content->Pivot());
    return anchor * Get<Rectangle>()->Size() + content->Position() - content->Pivot() * content->Size();
}

glm::vec2 ScrollView::HiddenSize() const {
    if (!content) return glm::vec2(0);
    return glm::max(content->Size() - Get<Rectangle>()->Size(), glm::vec2(0));
}

glm::vec2 ScrollView::Normalised() const {
    glm::vec2 hidden = HiddenSize();
    glm::vec2 corner = content ? Corner() : glm::vec2(0);
    return {hidden.x > 0 ? std::clamp(-corner.x / hidden.x, 0.0f, 1.0f) : 0,
            hidden.y > 0 ? std::clamp(-corner.y / hidden.y, 0.0f, 1.0f) : 1};
}

void ScrollView::SetNormalised(glm::vec2 value, bool tell) {
    if (!content || !std::isfinite(value.x) || !std::isfinite(value.y)) return;
    // Content that was added just now has no size until it is laid out.
    Get<Rectangle>()->LayOutNow();
    speed = glm::vec2(0);
    glm::vec2 before = Normalised(), hidden = HiddenSize();
    glm::vec2 way = -glm::clamp(value, 0.0f, 1.0f) * hidden - Corner();
    for (int axis : {0, 1})
        if (hidden[axis] == 0) way[axis] = 0;
    content->SetPosition(content->Position() + way);
    if (tell && Normalised() != before) onScrolled(Normalised());
}

void ScrollView::Reveal(const Rectangle& item) {
    if (!content) return;
    Get<Rectangle>()->LayOutNow();
    Rect view = Get<Rectangle>()->Local();
    const Object& place = item.GetObject();
    glm::vec2 low = GetObject().ToLocal(place.ToWorld({item.Local().min, 0}));
    glm::vec2 high = GetObject().ToLocal(place.ToWorld({item.Local().Max(), 0}));
    // An item that does not fit shows its upper left corner.
    float left = std::min(0.0f, view.Max().x - high.x), up = std::max(0.0f, view.min.y - low.y);
    MoveBy({std::max(left, view.min.x - low.x), std::min(up, view.Max().y - high.y)});
}

glm::vec2 ScrollView::Allowed(glm::vec2 way) const { return {horizontal ? way.x : 0, vertical ? way.y : 0}; }

/// Moves content that is larger than the view, which it always fills. What fits stays where it is within the view.
/// Returns false when the content is there already.
bool ScrollView::MoveBy(glm::vec2 way) {
    constexpr float rounding = 0.01f;
    if (!content) return false;
    glm::vec2 corner = Corner(), room = Get<Rectangle>()->Size() - content->Size();
    for (int axis : {0, 1})
        if (room[axis] >= 0) way[axis] = 0;
    glm::vec2 next = glm::clamp(corner + way, glm::min(room, 0.0f), glm::max(room, 0.0f));
    if (glm::distance(next, corner) < rounding) return false;
    content->SetPosition(content->Position() + next - corner);
    onScrolled(Normalised());
    return true;
}

} // namespace lumora
