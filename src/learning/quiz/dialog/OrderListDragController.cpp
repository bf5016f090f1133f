#include "learning/quiz/dialog/OrderListDragController.h"

#include "engine/ui/PointerPlace.h"
#include "foundation/edition/Customization.h"
#include "ui/canvases/Lifting.h"
#include "ui/look/Look.h"

namespace lumora {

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
    row.GetObject().Add<LayoutElement>().smallest.y = 56;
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
}

void OrderListDragController::OnPotentialDrag(PointerEvent& event) {
    auto place = PlaceIn(*List().Get<Rectangle>(), event);
    if (place && !dragger) grip = Get<Rectangle>()->Position()[Axis()] - (*place)[Axis()];
}

void OrderListDragController::OnDrag(PointerEvent& event) {
    OrderList& list = List();
    Rectangle &own = *Get<Rectangle>(), &whole = *list.Get<Rectangle>();
    if (!list.held && CanInteract() && event.button == MouseButton::Left) {
        dragger = event.pointer;
        list.held = own;
        LiftOverNeighbours(GetObject());
    }
    auto place = dragger == event.pointer ? PlaceIn(whole, event) : std::nullopt;
    if (!place) return;
    // Positions count from the list's upper left corner, and upwards.
    float length = whole.Size()[Axis()];
    list.heldAt = std::clamp((*place)[Axis()] + grip, list.column ? -length : 0, list.column ? 0 : length);
    // A quick hand may pass several items in one frame.
    for (size_t most = list.GetObject().Children().size(); most > 0; most--) {
        list.Arrange(Axis());
        if (!SwapWithNeighbour()) break;
    }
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
    if (dragger == event.pointer) LetGo();
}

void OrderListDragController::LetGo() {
    if (!std::exchange(dragger, {}) || !GetObject().Parent()) return;
    PutAmongNeighbours(GetObject());
    List().held = nullptr;
    List().Arrange(Axis());
}

} // namespace lumora
