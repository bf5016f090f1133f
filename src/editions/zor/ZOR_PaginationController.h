#pragma once

#include "ui/look/Look.h"

#include <string>
#include <vector>

namespace lumora {

/// Shows many cards in pages. Each place holds one card; the others are hidden. The component's own rectangle is a row
/// with a button for each page. The cards belong to their creator.
class ZOR_PaginationController : public Component {
public:
    using Items = std::vector<Ref<Object>>;

    /// Places for the cards of a page. They may be changed at any time; the next page uses the new ones.
    std::vector<Ref<Rectangle>> itemPositions;
    /// A hidden object that holds the cards of the other pages.
    Ref<Rectangle> itemContainer;

    void Awake() override { InitPagination(); }
    /// Empties the places. Only the first call has an effect.
    void InitPagination();

    /// Keeps the current page number if the new list has such a page.
    void SetItems(Items items);
    /// Shows only the cards that are in `items`.
    void FilterItems(const Items& items);
    Items GetPageItems() const;

    /// The first page has the number 0.
    int CurrentPage() const { return currentPage; }
    int PageCount() const;
    /// An invalid page number shows page 0.
    void SetPage(int page);
    void NextPage();
    void PrevPage();
    void ShowCurrentPage();
    /// Called with the number of cards on the page that is now visible.
    Event<int> onPageShown;

private:
    int ItemsPerPage() const { return int(itemPositions.size()); }
    void Park(Object& item);
    void UpdatePagination();
    void BuildButtons(int pages);
    VRButton& AddButton(int index);

    Items allItems, filteredItems;
    int currentPage = 0;
    bool initialized = false;
    Ref<VRButton> previous, next;
    std::vector<Ref<VRButton>> numbers;
};

} // namespace lumora
