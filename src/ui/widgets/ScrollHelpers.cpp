#include "ui/widgets/ScrollHelpers.h"

#include "LUMO-Tools/TextSpans.h"
#include "engine/base/Clock.h"
#include "engine/base/Texts.h"
#include "engine/scene/MethodTable.h"
#include "engine/ui/PointerPlace.h"
#include "engine/ui/ScrollBar.h"
#include "engine/ui/ScrollView.h"
#include "foundation/ports/GuidedSession.h"

namespace lumora {

namespace {

const bool scrollMethodsAdded =
    MethodTable::AddRepeatable<ScrollButton>(
        "ScrollRemote", [](ScrollButton& button, std::string_view text) { button.ScrollRemote(text); }) &&
    MethodTable::AddRepeatable<ScrollWatcher>(
        "ScrollRemote", [](ScrollWatcher& watcher, std::string_view text) { watcher.ScrollRemote(text); });

struct ScrollWay {
    int axis;
    float sign;
};

std::optional<ScrollWay> ScrollWayNamed(std::string_view word) {
    std::string name = LowerAscii(word);
    if (name == "up" || name == "down") return ScrollWay{1, name == "up" ? 1.0f : -1.0f};
    if (name == "right" || name == "left") return ScrollWay{0, name == "right" ? 1.0f : -1.0f};
    return {};
}

void ScrollAlong(ScrollView& view, int axis, float place) {
    glm::vec2 position = view.Normalised();
    position[axis] = place;
    view.SetNormalised(position);
}

void MirrorScroll(const Component& sender, const std::string& parameter, bool toLocked = true) {
    SessionStatus session = GuidedSession::Get().Status();
    bool wanted = session.locking ? toLocked : session.viewed;
    if (!session.available || !session.joined || !wanted) return;
    std::string_view name = sender.Type().name;
    GuidedSession::Get().SendClick(name, sender.GetObject(), name, "ScrollRemote", parameter);
}

} // namespace

void ScrollButton::OnPointerEnter(PointerEvent& event) { pointerDown |= allowGaze && event.pointer == PointerId::Gaze; }

void ScrollButton::Update() {
    auto* view = scrollRect ? scrollRect->Get<ScrollView>() : nullptr;
    auto way = ScrollWayNamed(direction);
    if (!view || !way) return;
    auto hasRoom = [&] {
        float place = view->Normalised()[way->axis];
        return view->HiddenSize()[way->axis] > 0 && (way->sign > 0 ? place < 0.999f : place > 0.001f);
    };
    if (pointerDown && hasRoom()) {
        ScrollAlong(*view, way->axis, view->Normalised()[way->axis] + way->sign * scrollSpeed);
        if (sendToRemote) MirrorScroll(*this, direction + "|" + WriteRounded(view->Normalised()[way->axis], 6));
    }
    if (auto* button = GetObject().GetAbove<Selectable>(); button && button->Interactable() != hasRoom())
        button->SetInteractable(hasRoom());
}

void ScrollButton::ScrollRemote(std::string_view text) {
    auto* view = scrollRect ? scrollRect->Get<ScrollView>() : nullptr;
    auto parts = Split(text, "|");
    if (!view || parts.size() != 2) return;
    if (auto way = ScrollWayNamed(parts[0])) ScrollAlong(*view, way->axis, float(ReadNumber(parts[1]).value_or(0)));
}

void ScrollBarGaze::OnPointerMove(PointerEvent& event) {
    auto* bar = Get<ScrollBar>();
    auto* view = (scrollRect ? *scrollRect : GetObject()).GetAbove<ScrollView>();
    if (event.pointer != PointerId::Gaze || !bar || !bar->Head() || !view) return;
    auto looked = FractionIn(*Get<Rectangle>(), event);
    if (!looked) return;
    int axis = bar->Vertical() ? 1 : 0;
    float from = bar->Head()->AnchorMin()[axis], to = bar->Head()->AnchorMax()[axis];
    if (to - from >= 1) return;
    // The head stops when the user looks at its middle: further on, it would tremble.
    float way = ((*looked)[axis] - (from + to) / 2) / (1 - (to - from)), step = scrollSpeed * float(Time::Delta());
    ScrollAlong(*view, axis, bar->Place() + std::clamp(way, -step, step));
}

void ScrollWatcher::Update() {
    auto* view = Get<ScrollView>();
    if (!view) return;
    glm::vec2 position = view->Normalised();
    if (!lastNormalizedPosition) lastNormalizedPosition = position;
    if (glm::distance(position, *lastNormalizedPosition) <= threshold && Time::Now() - lastInvokeTime <= interval)
        return;
    lastNormalizedPosition = position;
    lastInvokeTime = Time::Now();
    if (sendToRemote && view->HiddenSize() != glm::vec2(0))
        MirrorScroll(*this, "(" + WriteFixed(position.x, 2) + ", " + WriteFixed(position.y, 2) + ")", sendToLocked);
    OnScrollPositionChanged(position);
}

void ScrollWatcher::ScrollRemote(std::string_view text) {
    if (auto* view = Get<ScrollView>()) view->SetNormalised(ParseVector2(text));
}

} // namespace lumora
