#pragma once

#include "library/CardGrid.h"
#include "ui/look/Look.h"

#include <optional>
#include <string>

namespace lumora {

/// The sheet for a menu of cards: its background, a row for the sections with the tools at the right, the room for
/// cards, and a row for pages below. It adapts to a wide window, an upright one, and a headset.
class MenuSheet : public Component {
public:
    /// The height of the rows above and below the cards.
    static constexpr float barHeight = 48;

    /// Makes a hidden sheet on a PanelCanvas.
    static MenuSheet& Create(std::string name, Rectangle& canvas);
    void OnEnable() override { Follow(); }
    void LateUpdate() override { Follow(); }
    void OnDisable() override;

    /// Holds everything but the background.
    Rectangle& Sheet() const { return *sheet; }
    Rectangle& Header() const { return *header; }
    Rectangle& Tools() const { return *tools; }
    Rectangle& Pages() const { return *pages; }
    CardGrid& Grid() const { return *grid; }
    /// The first row of cards, where a panel may be placed instead.
    Rectangle& PanelPlace() const { return *panelPlace; }

    CardGrid::Shape GetShape() const { return shape.value_or(CardGrid::Shape::Wide); }
    /// On: a small window gets smaller pages. The menu must follow CardGrid::onPageSize.
    bool hasSmallPages = false;

    /// An object that is shown around the viewer together with the sheet, instead of the background.
    Ref<Object> surroundings;

private:
    void Follow();
    void ArrangeOnScreen();
    void ArrangeInBow();

    Ref<Object> ground;
    Ref<Rectangle> sheet, header, tools, panelPlace, pages;
    Ref<CardGrid> grid;
    std::optional<CardGrid::Shape> shape;
    /// The parts of the screen that were taken when the sheet was arranged.
    glm::vec2 besideTools{0};
};

} // namespace lumora
