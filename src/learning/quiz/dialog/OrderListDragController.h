#pragma once

#include "engine/ui/Selectable.h"
#include "ui/look/ButtonSounds.h"

#include <optional>

namespace lumora {

/// A row or a column whose items users can put into another order. The order is that of its children.
class OrderList : public LineLayout {
public:
    void Arrange(int axis) override;
    /// The item that a pointer holds, and its position along the list. Its slot stays free.
    Ref<Rectangle> held;
    float heldAt = 0;
};

/// An item of an OrderList. It can be dragged past its neighbours. Keys and looks, which can't drag, move it by one
/// place with each press.
class OrderListDragController : public Selectable, public PointerClick, public PointerDrag {
public:
    /// Makes a row that looks like an answer, with a grip.
    static OrderListDragController& Create(std::string name, OrderList& list);
    Ref<Label> text;
    ButtonSounds sounds;

    void Update() override;
    void OnDisable() override;
    void OnPointerEnter(PointerEvent& event) override;
    void OnPointerClick(PointerEvent& event) override;
    void OnSubmit() override;
    void OnPotentialDrag(PointerEvent& event) override;
    void OnDrag(PointerEvent& event) override;
    void OnEndDrag(PointerEvent& event) override;

private:
    OrderList& List() const { return *GetObject().Parent()->Get<OrderList>(); }
    int Axis() const { return List().column ? 1 : 0; }
    void FollowPointer();
    /// Where the pointer would have the item, along the list.
    std::optional<float> WantedPlace() const;
    /// The part of the list that is seen, along it.
    std::pair<float, float> SeenPart() const;
    /// Scrolls the list under an item that is held at the edge of what is seen; false when it is not.
    bool ScrollAlong();
    /// False when the item has not reached a neighbour.
    bool SwapWithNeighbour();
    void LetGo();

    /// Where the pointer that holds the item is.
    std::optional<PointerEvent> dragger;
    /// The distance from the pointer to the item's own position.
    float grip = 0;
};

} // namespace lumora
