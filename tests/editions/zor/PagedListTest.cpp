/*
 * Checks how a list spreads its cards over pages and which buttons it offers. The fixture has
 * three places, so three cards make a page, and Seen puts cards and buttons into one string that
 * shows the whole state. Pages count from 0 while their buttons are labelled from 1.
 */
#include "editions/zor/ZOR_PaginationController.h"
#include "ui/InterfaceWorld.h"

namespace lumora {
namespace {

struct PagedListTest : InterfaceWorld {
    PagedListTest() {
        for (int i = 0; i < 3; i++) list.itemPositions.emplace_back(Rectangle::Create(std::to_string(i), room));
        list.itemContainer = Rectangle::Create("Waiting", room);
        list.InitPagination();
    }
    // Adds to the cards already there, so Fill(3) and then Fill(4) give seven cards on three
    // pages.
    void Fill(int count) {
        for (int i = 0; i < count; i++)
            cards.emplace_back(Rectangle::Create(std::to_string(cards.size()), room).GetObject());
        list.SetItems(cards);
        world.Step();
    }
    /// The cards in their places and the buttons below them. Buttons in brackets can't be pressed.
    std::string Seen() const {
        std::string seen;
        for (auto& place : list.itemPositions)
            for (Object* card : place->GetObject().Children()) seen += card->Active() ? card->Name() : "?";
        for (Object* button : list.GetObject().Children()) {
            auto* words = button->Get<VRButton>()->buttonText.Get();
            std::string name = words ? words->Text() : button->Name();
            seen += button->Get<VRButton>()->Interactable() ? " " + name : " (" + name + ")";
        }
        return seen;
    }

    // Has to stay before list, whose initializer uses it; members are set up in the order of their
    // declaration.
    Rectangle& room = Canvas::CreateOnScreen("Room");
    ZOR_PaginationController& list = Look::AddRow("List", room).GetObject().Add<ZOR_PaginationController>();
    ZOR_PaginationController::Items cards;
};

TEST_F(PagedListTest, EachPageHasAButtonAndOneNeedsNone) {
    Fill(3);
    EXPECT_EQ(Seen(), "012");
    Fill(4);
    EXPECT_EQ(Seen(), "012 (PagePrev) 1 2 3 PageNext");
    Work("Room/List/PageNext");
    EXPECT_EQ(Seen(), "345 PagePrev 1 2 3 PageNext");
    // "Button 2" carries the label 3 and leads to the last page.
    Work("Room/List/Button 2");
    EXPECT_EQ(Seen(), "6 PagePrev 1 2 3 (PageNext)");
    Work("Room/List/PagePrev");
    EXPECT_EQ(list.CurrentPage(), 1);
    // With three pages the last valid number is 2. Anything beyond is logged and leads to the
    // first page.
    list.SetPage(3);
    EXPECT_EQ(list.CurrentPage(), 0);
    EXPECT_TRUE(world.Logged("Invalid page number: 3"));
}

TEST_F(PagedListTest, WhatIsLeftOutCountsForNoPage) {
    Fill(7);
    list.SetPage(2);
    // Four cards remain, so two pages do, and the list goes from page 2 back to its first.
    list.FilterItems({cards[6], cards[1], cards[5], cards[3]});
    EXPECT_EQ(Seen(), "135 (PagePrev) 1 2 PageNext") << "in their own order";
    list.NextPage();
    // Already on the last page, where a further step forward changes nothing.
    list.NextPage();
    EXPECT_EQ(Seen(), "6 PagePrev 1 2 (PageNext)");
    // Card 2 was not in the filter before, so each filter is applied to all cards and not to what
    // the last one left.
    list.FilterItems({cards[2]});
    EXPECT_EQ(Seen(), "2");
    list.FilterItems({});
    EXPECT_EQ(Seen(), "");
    list.SetItems({});
    for (auto& card : cards) EXPECT_TRUE(card) << "they are not the list's";
}

} // namespace
} // namespace lumora
