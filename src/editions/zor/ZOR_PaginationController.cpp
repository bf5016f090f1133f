/*
 * Spreads a list of cards over numbered pages and shows one page at a time. SetItems, FilterItems
 * and the page methods only change the list or `currentPage`; ShowCurrentPage then parks the other
 * cards, puts the page's cards into `itemPositions`, updates the buttons and raises `onPageShown`.
 * Cards are recognised by object identity, so the same objects must be passed to SetItems and
 * FilterItems.
 */
#include "editions/zor/ZOR_PaginationController.h"

#include "engine/base/Log.h"

#include <algorithm>

namespace lumora {

namespace {

/// More buttons would not fit below the cards.
constexpr int mostPageNumbers = 15;

// Null entries are never held, so a null in a list matches nothing.
bool Holds(const ZOR_PaginationController::Items& items, const Ref<Object>& item) {
    return item && std::ranges::any_of(items, [&](auto& other) { return other.Get() == item.Get(); });
}

} // namespace

void ZOR_PaginationController::InitPagination() {
    // Both Awake and the builder of a screen call this. A second run would destroy the cards that
    // are already in their places.
    if (std::exchange(initialized, true)) return;
    if (itemContainer) itemContainer->GetObject().SetActive(false);
    for (auto& place : itemPositions) place->GetObject().DestroyChildren();
}

// Drops any filter. Cards that are missing from the new list are no longer hidden or moved here,
// so their creator has to deal with them.
void ZOR_PaginationController::SetItems(Items items) {
    allItems = std::move(items);
    filteredItems = allItems;
    ShowCurrentPage();
}

void ZOR_PaginationController::FilterItems(const Items& items) {
    filteredItems.clear();
    // Filters the full list, not the last result, and keeps its order. Entries of `items` that are
    // not in the full list are ignored.
    std::ranges::copy_if(allItems, std::back_inserter(filteredItems), [&](auto& item) { return Holds(items, item); });
    if (filteredItems.empty()) Log::Info("X [ZOR_PaginationController FilterItems] Filtered items are empty.");
    ShowCurrentPage();
}

int ZOR_PaginationController::PageCount() const {
    // At least 1, because the division below would fail without places. 17 cards in 8 places give
    // (17 + 7) / 8 = 3 pages, and no cards give 0.
    int size = std::max(ItemsPerPage(), 1);
    return (int(filteredItems.size()) + size - 1) / size;
}

ZOR_PaginationController::Items ZOR_PaginationController::GetPageItems() const {
    // The start is limited to the end of the list, so a page that no longer exists gives an empty
    // result. With 17 cards in 8 places, page 2 starts at 16 and has one card.
    auto first = filteredItems.begin() + std::min(currentPage * ItemsPerPage(), int(filteredItems.size()));
    return {first, first + std::min<long>(ItemsPerPage(), filteredItems.end() - first)};
}

void ZOR_PaginationController::SetPage(int page) {
    bool valid = page >= 0 && page < PageCount();
    if (!valid) Log::Error("[ZOR_PaginationController SetPage] Invalid page number: {} Setting to 0", page);
    currentPage = valid ? page : 0;
    ShowCurrentPage();
}

void ZOR_PaginationController::NextPage() {
    if (currentPage + 1 < PageCount()) SetPage(currentPage + 1);
}

void ZOR_PaginationController::PrevPage() {
    if (currentPage > 0) SetPage(currentPage - 1);
}

/// Cards that are already in their place are not moved, because a pointer may be on them.
void ZOR_PaginationController::ShowCurrentPage() {
    // A shorter list or more places can leave the current page behind the last one.
    if (currentPage >= PageCount()) currentPage = 0;
    Items page = GetPageItems();
    // Goes through all cards, not just the filtered ones, so that cards which the filter has
    // removed disappear too.
    for (auto& item : allItems)
        if (item && !Holds(page, item)) Park(*item);
    for (size_t slot = 0; slot < page.size(); slot++) {
        // A null card leaves its place empty but still counts in the number given to
        // `onPageShown`.
        if (!page[slot]) {
            Log::Error("Item at index {} is null.", size_t(currentPage * ItemsPerPage()) + slot);
            continue;
        }
        Object& item = *page[slot];
        if (item.Parent() != &itemPositions[slot]->GetObject()) {
            item.SetParent(&itemPositions[slot]->GetObject(), false);
            Rectangle& place = *item.Get<Rectangle>();
            place.Pin({0.5f, 0.5f}, {0, 0}, place.Size()).SetDepth(0);
        }
        item.SetActive(true);
    }
    UpdatePagination();
    onPageShown(int(page.size()));
}

void ZOR_PaginationController::Park(Object& item) {
    // Without a container the card stays in its place, hidden, and is found there when its page
    // returns.
    item.SetActive(false);
    if (itemContainer) item.SetParent(&itemContainer->GetObject(), false);
}

// The buttons.

void ZOR_PaginationController::UpdatePagination() {
    int pages = PageCount();
    if (pages < 2) pages = 0;
    // Rebuilds only when the number of pages changes. Merely turning a page therefore keeps the
    // button that is being clicked.
    if (int(numbers.size()) != pages) BuildButtons(pages);
    if (pages == 0) return;
    previous->SetInteractable(currentPage > 0);
    next->SetInteractable(currentPage + 1 < pages);
    // Keeps the current page in the middle of the visible numbers where possible. Of 40 pages,
    // page 20 shows 13 to 27, page 3 shows 0 to 14, and page 39 shows 25 to 39.
    int first = std::clamp(currentPage - mostPageNumbers / 2, 0, std::max(pages - mostPageNumbers, 0));
    for (int page = 0; page < pages; page++) {
        VRButton& button = *numbers[size_t(page)];
        button.SetChosen(page == currentPage);
        button.buttonText->SetWeight(page == currentPage ? FontWeight::Bold : FontWeight::Medium);
        button.GetObject().SetActive(page >= first && page < first + mostPageNumbers);
    }
}

void ZOR_PaginationController::BuildButtons(int pages) {
    GetObject().DestroyChildren();
    numbers.clear();
    if (pages == 0) return;
    auto add = [this](const char* name, const char* words, const char* icon) {
        return Look::AddIconButton(name, *Get<Rectangle>(), words, icon, Look::ButtonKind::Quiet).button;
    };
    previous = add("PagePrev", "Anterior", Look::Icon::back);
    previous->onClick.Add(*this, [this] { PrevPage(); });
    // The position in `numbers` must equal the page number, because UpdatePagination uses it as an
    // index.
    for (int page = 0; page < pages; page++) numbers.emplace_back(AddButton(page));
    next = add("PageNext", "Siguiente", Look::Icon::forward);
    next->onClick.Add(*this, [this] { NextPage(); });
}

VRButton& ZOR_PaginationController::AddButton(int index) {
    // Users count from 1: the button for page 0 says "1".
    auto parts = Look::AddButton("Button " + std::to_string(index), *Get<Rectangle>(), std::to_string(index + 1),
                                 nullptr, Look::ButtonKind::Quiet, VRButton::VRButtonTypes::GalleryMenu);
    parts.place->Get<LineLayout>()->padding = {8, 0, 8, 0};
    parts.place->Get<LineLayout>()->alignment.x = 0.5f;
    parts.button->onClick.Add(*this, [this, index] { SetPage(index); });
    return *parts.button;
}

} // namespace lumora
