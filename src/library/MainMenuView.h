#pragma once

#include "library/CardGrid.h"
#include "ui/look/Look.h"

#include <map>
#include <optional>
#include <string>

namespace lumora {

/// What the menu of tours looks like: ground, header, the room for cards, and pages. It fits itself to a wide window,
/// an upright one, and a headset.
class MainMenuView : public Component {
public:
    /// Hidden, on a PanelCanvas.
    static MainMenuView& Create(Rectangle& canvas);
    void OnEnable() override { Follow(); }
    void LateUpdate() override { Follow(); }
    void OnDisable() override;

    CardGrid& Grid() const { return *grid; }
    /// The first row of cards, for a panel in their place.
    Rectangle& PanelPlace() const { return *panelPlace; }
    /// The numbers around TourLists::currentPage; none for a single page.
    void ShowPages(int count);
    /// Says why the open section is empty and what to do, among the cards.
    Object& AddEmptyCard();

    /// A button has asked for a section, or for a page.
    Event<const std::string&> onMenuItem;
    Event<int> onPage;

private:
    void BuildHeader();
    void BuildTools();
    void BuildPager();
    void Follow();
    void ArrangeOnScreen();
    void ArrangeInBow();

    Ref<Object> ground, room;
    Ref<Rectangle> sheet, header, tools, panelPlace, pager, numbers;
    Ref<CardGrid> grid;
    std::optional<CardGrid::Shape> shape;
    int pages = 0;
    std::map<int, Ref<Object>> pageButtons;
};

} // namespace lumora
