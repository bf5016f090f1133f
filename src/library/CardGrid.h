#pragma once

#include "engine/ui/Rectangle.h"
#include "library/ICardPositioner.h"

#include <algorithm>
#include <vector>

namespace lumora {

/// The menu's own layout of cards: in rows on a screen, and in an arc around the viewer in a headset.
class CardGrid : public Component, public ICardPositioner {
public:
    // An edition may set these. Angles and heights are those of the arc, in degrees and metres.
    static inline int gridCards = 8, gridColumns = 4, gridRows = 2;
    /// The slots in the order in which they are filled; their numbers count row by row.
    static inline std::vector<int> gridOrder{0, 1, 2, 3, 4, 5, 6, 7};
    static inline std::vector<float> gridAngles{-33.5f, -11.2f, 11.2f, 33.5f};
    /// Turns the whole arc while a page has one, two or three cards.
    static inline std::vector<float> gridRotationCorrection{33.5f, 22.3f, 11.2f};
    static inline std::vector<float> gridRowHeight{0.31f, -1.01f};
    static inline glm::vec3 gridPagingPosition{0, -1.95f, 4};

    /// The distance of the arc in metres, and the size of a unit there.
    static constexpr float distance = 4, unitSize = 0.00532f;
    static constexpr float gap = 24;
    static constexpr int smallPage = 6;

    /// `Narrow` is for upright windows: the same pages in two columns. The small shapes are for small windows: pages of
    /// six smaller cards. `Bow` is the arc in a headset.
    enum class Shape { Wide, Narrow, Small, SmallNarrow, Bow };
    static bool IsNarrow(Shape shape) { return shape == Shape::Narrow || shape == Shape::SmallNarrow; }
    static bool IsSmall(Shape shape) { return shape == Shape::Small || shape == Shape::SmallNarrow; }
    static glm::vec2 CardSizeOf(Shape shape);
    /// The room for a full page on a screen. The grid's own rectangle must have this size.
    static glm::vec2 SizeOf(Shape shape);
    void SetShape(Shape newShape);
    int CardsOnPage() const { return IsSmall(shape) ? std::min(gridCards, smallPage) : gridCards; }
    /// The number of cards on a page has changed.
    Event<> onPageSize;
    /// Places an object on the arc, facing the viewer. The parent's middle is straight ahead; `height` is in units.
    static void PlaceOnBow(Rectangle& place, float yaw, float height);

    void PrepareLayout(int count) override;
    void AddCard(Object& card) override;
    void RemoveCard(Object& card) override { card.Destroy(); }
    void ResetCards() override;

    /// On: the first row stays free for something else.
    bool leavesFirstRow = false;

private:
    void Place(Rectangle& card, int number) const;

    Shape shape = Shape::Wide;
    int expected = 0;
    std::vector<Ref<Rectangle>> cards;
};

} // namespace lumora
