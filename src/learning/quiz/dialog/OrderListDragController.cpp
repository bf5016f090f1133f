#include "learning/quiz/dialog/OrderListDragController.h"

#include "engine/base/Clock.h"
#include "engine/ui/PointerPlace.h"
#include "engine/ui/ScrollView.h"
#include "foundation/edition/Customization.h"
#include "ui/canvases/Lifting.h"
#include "ui/look/Look.h"

namespace lumora {

static constexpr float smallestRow = 56;

void OrderList::Arrange(int axis) {
    LineLayout::Arrange(axis);
    if (!held || axis != int(column)) return;
    glm::vec2 position = held->Position();
    position[axis] = heldAt;
    held->SetPosition(position);
}

OrderListDragController& OrderListDragController::Create(std::string name, OrderList& list) {
    using namespace Look;
    LineLayout& row = AddRow(std::move(name), *list.Get<Rectangle>(), 14);
    row.padding = {16, 8, 16, 8};
    row.GetObject().Add<LayoutElement>().smallest.y = smallestRow;
    Rectangle& place = *row.Get<Rectangle>();
    Plate& ground = AddPlate(place, 12, rise);
    Label& sign = AddIcon("Grip", place, Icon::grip, 24);

    auto& item = place.GetObject().Add<OrderListDragController>();
    item.pressStays = true;
    item.text = AddText("Text", place, {}, Look::text);
    auto& colours = Customization::Get().colorSettings;
    item.AddColours(ground, colours.questionToggleColors);
    item.AddColours(sign, {colours.questionOrderButton, ink, ink, colours.questionOrderButton, edge});
    item.AddColours(*item.text, {white, ink, ink, white, mist});
    return item;
}

void OrderListDragController::OnDisable() {
    Selectable::OnDisable();
    LetGo();
}

void OrderListDragController::OnPointerEnter(PointerEvent& event) {
    if (CurrentState() == State::Normal) sounds.Hover();
    Selectable::OnPointerEnter(event);
}

void OrderListDragController::OnPointerClick(PointerEvent& event) {
    if (event.pointer == PointerId::Gaze) return OnSubmit();
    if (CanInteract()) sounds.Click();
}

void OrderListDragController::OnSubmit() {
    if (!CanInteract()) return;
    sounds.Click();
    GetObject().SetSiblingIndex((GetObject().SiblingIndex() + 1) % int(List().GetObject().Children().size()));
    if (auto* view = GetObject().GetAbove<ScrollView>()) view->Reveal(*Get<Rectangle>());
}

void OrderListDragController::OnPotentialDrag(PointerEvent& event) {
    auto place = PlaceIn(*List().Get<Rectangle>(), event);
    if (place && !dragger) grip = Get<Rectangle>()->Position()[Axis()] - (*place)[Axis()];
}

void OrderListDragController::OnDrag(PointerEvent& event) {
    if (!List().held && CanInteract() && event.button == MouseButton::Left) {
        dragger = event;
        List().held = *Get<Rectangle>();
        LiftOverNeighbours(GetObject());
    }
    if (!dragger || dragger->pointer != event.pointer) return;
    dragger = event;
    FollowPointer();
}

void OrderListDragController::Update() {
    Selectable::Update();
    if (dragger && ScrollAlong()) FollowPointer();
}

void OrderListDragController::FollowPointer() {
    OrderList& list = List();
    auto wanted = WantedPlace();
    if (!wanted) return;
    // Half of the smallest row: a larger one must get past it at the list's end.
    auto [first, last] = SeenPart();
    float inside = std::min(smallestRow, last - first) / 2;
    list.heldAt = std::clamp(*wanted, first + inside, last - inside);
    // A quick hand may pass several items in one frame.
    for (size_t most = list.GetObject().Children().size(); most > 0; most--) {
        list.Arrange(Axis());
        if (!SwapWithNeighbour()) break;
    }
}

std::optional<float> OrderListDragController::WantedPlace() const {
    auto place = PlaceIn(*List().Get<Rectangle>(), *dragger);
    return place ? std::optional((*place)[Axis()] + grip) : std::nullopt;
}

std::pair<float, float> OrderListDragController::SeenPart() const {
    const Rectangle& whole = *List().Get<Rectangle>();
    Rect all = whole.Local(), seen = all;
    if (auto* view = GetObject().GetAbove<ScrollView>()) {
        Rect window = view->Get<Rectangle>()->Local();
        auto inList = [&](glm::vec2 corner) {
            return glm::vec2(whole.GetObject().ToLocal(view->GetObject().ToWorld({corner, 0})));
        };
        glm::vec2 low = glm::max(all.min, inList(window.min)), high = glm::min(all.Max(), inList(window.Max()));
        seen = {low, glm::max(high - low, 0.0f)};
    }
    // Positions count from the list's upper left corner, and upwards.
    float corner = List().column ? all.Max().y : all.min.x;
    return {seen.min[Axis()] - corner, seen.Max()[Axis()] - corner};
}

bool OrderListDragController::ScrollAlong() {
    constexpr float unitsPerSecond = 400;
    auto* view = GetObject().GetAbove<ScrollView>();
    auto wanted = WantedPlace();
    float hidden = view ? view->HiddenSize()[Axis()] : 0;
    if (hidden <= 0 || !wanted) return false;
    float half = Get<Rectangle>()->Size()[Axis()] / 2;
    auto [first, last] = SeenPart();
    float direction = *wanted > last - half ? 1.0f : *wanted < first + half ? -1.0f : 0.0f;
    glm::vec2 place = view->Normalised();
    place[Axis()] += direction * unitsPerSecond * float(Time::UnscaledDelta()) / hidden;
    view->SetNormalised(place);
    return direction != 0;
}

bool OrderListDragController::SwapWithNeighbour() {
    constexpr float near = 10;
    // Measured along the list.
    auto middle = [axis = Axis()](const Object& item) {
        return item.Get<Rectangle>()->Position()[axis] * (axis == 0 ? 1.0f : -1.0f);
    };
    const auto& items = List().GetObject().Children();
    for (int step : {1, -1}) {
        int other = GetObject().SiblingIndex() + step;
        if (other < 0 || other >= std::ssize(items)) continue;
        if ((middle(*items[size_t(other)]) - middle(GetObject())) * float(step) > near) continue;
        GetObject().SetSiblingIndex(other);
        return true;
    }
    return false;
}

void OrderListDragController::OnEndDrag(PointerEvent& event) {
    if (dragger && dragger->pointer == event.pointer) LetGo();
}

void OrderListDragController::LetGo() {
    if (!std::exchange(dragger, {}) || !GetObject().Parent()) return;
    PutAmongNeighbours(GetObject());
    List().held = nullptr;
    List().Arrange(Axis());
}

} // namespace lumora
