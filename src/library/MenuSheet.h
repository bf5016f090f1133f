#pragma once

#include "library/CardGrid.h"
#include "ui/look/Look.h"

#include <optional>
#include <string>

namespace lumora {

/// What a menu of cards stands on: its ground, a row for its sections with the tools at the right, the room for cards,
/// and a row for pages below. It fits itself to a wide window, an upright one, and a headset.
class MenuSheet : public Component {
public:
    /// Of the rows above and below the cards.
    static constexpr float barHeight = 48;

    /// Hidden, on a PanelCanvas.
    static MenuSheet& Create(std::string name, Rectangle& canvas);
    void OnEnable() override { Follow(); }
    void LateUpdate() override { Follow(); }
    void OnDisable() override;

    /// Holds all but the ground.
    Rectangle& Sheet() const { return *sheet; }
    Rectangle& Header() const { return *header; }
    Rectangle& Tools() const { return *tools; }
    Rectangle& Pages() const { return *pages; }
    CardGrid& Grid() const { return *grid; }
    /// The first row of cards, for a panel in their place.
    Rectangle& PanelPlace() const { return *panelPlace; }

    /// Stands around the viewer while this is seen, in place of the ground.
    Ref<Object> surroundings;

private:
    void Follow();
    void ArrangeOnScreen();
    void ArrangeInBow();

    Ref<Object> ground;
    Ref<Rectangle> sheet, header, tools, panelPlace, pages;
    Ref<CardGrid> grid;
    std::optional<CardGrid::Shape> shape;
};

} // namespace lumora
