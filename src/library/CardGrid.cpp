/*
 * Computes where each card of a page goes, on a flat screen or on the arc. A card's number is its
 * index in the list that AddCard fills; Place turns it into a slot, then a column and a row.
 * SetShape places the present cards anew, so the shape can change while a page is shown.
 * PrepareLayout should come before the cards, because the arc is centred by the expected count.
 */
#include "library/CardGrid.h"

#include "library/PreviewCard.h"

namespace lumora {

namespace {

using GridShape = CardGrid::Shape;

// At least one column, because other methods divide by this number.
int ColumnsOf(GridShape shape) {
    return CardGrid::IsNarrow(shape) ? 2 : shape == GridShape::Small ? 3 : std::max(CardGrid::gridColumns, 1);
}

float GapOf(GridShape shape) { return CardGrid::IsSmall(shape) ? 16 : CardGrid::gap; }

/// The lists in an edition may be too short.
template <class T> T EntryOr(const std::vector<T>& list, int index, T otherwise) {
    return index >= 0 && index < int(list.size()) ? list[size_t(index)] : otherwise;
}

} // namespace

glm::vec2 CardGrid::CardSizeOf(Shape shape) {
    return shape == Shape::Small         ? glm::vec2(245, 216)
           : shape == Shape::SmallNarrow ? glm::vec2(260, 216)
                                         : PreviewCard::size;
}

glm::vec2 CardGrid::SizeOf(Shape shape) {
    int columns = ColumnsOf(shape), rows = std::max(gridRows, (gridCards + columns - 1) / columns);
    if (IsSmall(shape)) rows = smallPage / columns;
    // Each card brings a gap, and the one behind the last is taken off: Small is 3 * (245 + 16) -
    // 16 = 767 wide and 2 * (216 + 16) - 16 = 448 high.
    return (CardSizeOf(shape) + GapOf(shape)) * glm::vec2(columns, rows) - GapOf(shape);
}

void CardGrid::PrepareLayout(int count) {
    expected = count;
    SetShape(shape);
}

void CardGrid::SetShape(Shape newShape) {
    int before = CardsOnPage();
    shape = newShape;
    // Empty references are skipped but keep their place in the list, so the other cards keep their
    // slots.
    for (size_t number = 0; number < cards.size(); number++)
        if (cards[number]) Place(*cards[number], int(number));
    if (CardsOnPage() != before) onPageSize();
}

void CardGrid::PlaceOnBow(Rectangle& place, float yaw, float height) {
    constexpr float radius = distance / unitSize;
    place.Pin({0.5f, 0.5f}, {radius * std::sin(glm::radians(yaw)), height}, place.Size());
    // Depth is 0 straight ahead and negative towards the sides, which bends the row along a circle
    // around the viewer.
    place.SetDepth(radius * (std::cos(glm::radians(yaw)) - 1));
    place.GetObject().SetLocalRotation(Euler(0, yaw, 0));
}

void CardGrid::AddCard(Object& card) {
    if (card.Name() == "EmptyCard") return;
    cards.emplace_back(card.Get<Rectangle>());
    Place(*cards.back(), int(cards.size()) - 1);
}

void CardGrid::ResetCards() {
    GetObject().DestroyChildren();
    cards.clear();
}

void CardGrid::Place(Rectangle& card, int number) const {
    int columns = ColumnsOf(shape), slot = IsSmall(shape) ? number : EntryOr(gridOrder, number, number);
    int column = slot % columns, row = slot / columns + leavesFirstRow;
    if (shape == Shape::Bow) {
        // Around a viewer, fewer cards than in a full row are centred.
        int inRow = std::min(expected, columns);
        // A single card at -33.5 degrees is turned by 33.5 to 0; two cards end at about -11.2 and
        // 11.1.
        float turn = inRow < columns ? EntryOr(gridRotationCorrection, inRow - 1, 0.f) : 0;
        return PlaceOnBow(card, EntryOr(gridAngles, column, 0.f) + turn, EntryOr(gridRowHeight, row, 0.f) / unitSize);
    }
    glm::vec2 size = CardSizeOf(shape);
    card.Pin({0.5f, 1}, (size + GapOf(shape)) * glm::vec2(float(column) - float(columns - 1) / 2, -row), size);
    // Clears the depth and rotation that the arc may have left on the card.
    card.SetDepth(0).GetObject().SetLocalRotation(Euler(0, 0, 0));
}

} // namespace lumora
