#pragma once

#include "ui/look/Look.h"

#include <string>
#include <vector>

namespace lumora {

/// Shows many cards page by page: each place holds one, and the others wait unseen. Its own rectangle is a row with a
/// button for each page. The cards belong to whoever made them.
class ZOR_PaginationController : public Component {
public:
    using Items = std::vector<Ref<Object>>;

    /// Where the cards of a page stand. They may change at any time; the next page that is shown uses them.
    std::vector<Ref<Rectangle>> itemPositions;
    /// Hidden: here the other cards wait.
    Ref<Rectangle> itemContainer;

    void Awake() override { InitPagination(); }
    /// Empties the places. Only the first call does something.
    void InitPagination();

    /// The page that is open stays, as long as there is one of its number.
    void SetItems(Items items);
    /// Shows only those of its cards that are among these.
    void FilterItems(const Items& items);
    const Items& GetAllItems() const { return allItems; }
    Items GetPageItems() const;

    /// From 0.
    int CurrentPage() const { return currentPage; }
    int PageCount() const;
    /// One that there is not is the first.
    void SetPage(int page);
    void NextPage();
    void PrevPage();
    void ShowCurrentPage();
    /// So many cards stand in their places now.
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
