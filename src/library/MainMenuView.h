#pragma once

#include "library/MenuSheet.h"
#include "state/tour/TourLists.h"
#include "ui/look/ButtonTip.h"

#include <map>
#include <string>

namespace lumora {

/// The contents of the menu's sheet: its sections and tools, and the numbers of its pages.
class MainMenuView : public Component {
public:
    /// Makes a hidden view on a PanelCanvas.
    static MainMenuView& Create(Rectangle& canvas);
    void OnEnable() override { LateUpdate(); }
    void LateUpdate() override;

    CardGrid& Grid() const { return sheet->Grid(); }
    /// The first row of cards, where a panel may be placed instead.
    Rectangle& PanelPlace() const { return sheet->PanelPlace(); }
    /// Shows the page numbers around TourLists::currentPage; none for a single page.
    void ShowPages(int count);
    /// Adds a sign among the cards that says why the open section is empty and what to do.
    Object& AddEmptyCard();

    /// A button for a section or for a page was pressed.
    Event<const std::string&> onMenuItem;
    Event<int> onPage;

private:
    void BuildHeader();
    void BuildTools();
    void BuildPager();

    Ref<MenuSheet> sheet;
    Ref<Rectangle> numbers;
    Ref<Label> addWords;
    Ref<ButtonTip> addTip;
    int pages = 0;
    std::map<int, Ref<Object>> pageButtons;
};

} // namespace lumora
