#pragma once

#include "library/MenuSheet.h"
#include "state/tour/TourLists.h"

#include <map>
#include <string>

namespace lumora {

/// What stands on the sheet of the menu of tours: its sections and tools, and the numbers of its pages.
class MainMenuView : public Component {
public:
    /// Hidden, on a PanelCanvas.
    static MainMenuView& Create(Rectangle& canvas);
    void OnEnable() override { LateUpdate(); }
    void LateUpdate() override { sheet->Sheet().GetObject().SetActive(TourLists::currentMenu != "Settings"); }

    CardGrid& Grid() const { return sheet->Grid(); }
    /// The first row of cards, for a panel in their place.
    Rectangle& PanelPlace() const { return sheet->PanelPlace(); }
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

    Ref<MenuSheet> sheet;
    Ref<Rectangle> numbers;
    int pages = 0;
    std::map<int, Ref<Object>> pageButtons;
};

} // namespace lumora
