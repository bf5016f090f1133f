/*
 * Plays the same visits for each way a tour can be delivered and expects the same outcome. Small
 * methods act as the visitor, while Sight waits for the program to come to rest and sums up its
 * state in one string. The tests compare that string after a deed or a click on a card. Deeds
 * build on one another, so their order matters.
 */
#include "PlayerTest.h"

#include "engine/graphics/Display.h"
#include "foundation/ports/EventManager.h"
#include "library/MainMenu.h"
#include "library/PreviewCard.h"
#include "scripts/ElementControl.h"
#include "scripts/VRScript.h"
#include "state/skin/SkinVariables.h"
#include "support/TourWay.h"

namespace lumora {

namespace {

struct TourWays : PlayerTest, testing::WithParamInterface<TourWay> {
    // The base constructor has already set the storage path, and content and served are
    // initialised before this body, so the tours can be put there.
    TourWays() {
        Display::Resize(1280, 720);
        for (auto* tour : {"hall", "yard"}) GetParam().Put(content, served, tour, std::string("The ") + tour);
        server.ServeFolder(served);
    }

    // What the visitor does.

    void ComeIn() { Start(GetParam().Address(content, server)); }
    void OpenPicture() { ClickMark("photo"); }
    void AnswerQuestion() {
        // The picture opened by the deed before is still on view.
        Escape();
        ClickMark("question");
        for (auto* words : {"Four", "Answer", "Go on"}) {
            Click(words);
            world.Run(1);
        }
    }
    void GoOn() { Session().OpenPanorama("b"); }
    void GoBack() { Session().OpenPanorama("a"); }
    void FollowLink() {
        std::string before = TourState::currentTourXml;
        ClickMark("link");
        (void)world.StepUntil([&] { return TourState::currentTourXml != before; });
    }
    void StarIt() {
        Session().ShowMenu(false);
        // In the table of deeds the hall is the only tour opened so far, so the first card is its
        // own.
        if (PreviewCard* card = FirstCard("Online")) card->SetFavorite(true);
        Session().HideMenu();
    }
    void ComeBackToTheStar() {
        Session().ShowMenu(false);
        if (PreviewCard* card = FirstCard("Favorites")) card->ClickPlay();
        (void)world.StepUntil([] { return TourState::open.tourDict["tour_title"] == "The hall"; });
    }

    void ClickMark(const char* mark) {
        VRScript::GetElement(mark)->Click();
        world.Run(1);
    }
    PreviewCard* FirstCard(const char* section) {
        MainMenu::The().ShowMenuItem(section);
        std::vector<PreviewCard*> cards;
        (void)world.StepUntil([&] { return !(cards = World::Get().All<PreviewCard>()).empty(); });
        return cards.empty() ? nullptr : cards.front();
    }

    /// All that the visitor sees, has seen and has done.
    std::string Sight() {
        (void)world.StepUntil([] {
            // If the wait ends without all of these, the text is still built, and the comparison
            // shows the state that was reached.
            return StateManager::IsTour() && !TourManager::IsTourComing() && NodeState::nodeToLoad.empty() &&
                   NodeState::extrasLoaded && StateManager::fadeState == FadeState::Visible;
        });
        world.Run(1);
        std::string seen = fmt::format("{}, {}", TourState::open.tourDict["tour_title"], NodeState::currentNodeId);
        if (NodeState::TilesMissing()) seen += " without its picture";
        if (shown) seen += ", a medium";
        if (std::string points = SkinVariables::GetText("score"); points != "0") seen += ", points: " + points;
        seen += ", seen:";
        // Follows the order of the tour's list, not of the visits: a, b and a again give "a b".
        for (size_t place = 0; place < TourState::open.eyeNodePairs.size(); place++)
            if (TourState::IsVisited(TourState::currentTourXml, int(place)))
                seen += " " + TourState::open.eyeNodePairs[place].front();
        return seen;
    }

    const Path content = StorageManager::internalStoragePath, served = world.folder / "served";
    Ref<Object> shown;
    // Only arrivals are noted and nothing here clears shown, so losing ", a medium" after Escape
    // rests on Ref turning empty once the object is gone.
    Subscription listening = EventManager::onMediaShown.Add([this](Object& medium, bool isThere) {
        if (isThere) shown = medium;
    });
};

// Each row starts from the state the last one left. Points and visited nodes go with the tour: the
// yard shows none of the hall's, and the link back restores both. Coming from the favorites, the
// hall should keep its point but count only a as visited.
TEST_P(TourWays, TheSameDeedsEndInTheSameWay) {
    const struct {
        const char* name;
        void (TourWays::*act)();
        const char* seen;
    } deeds[]{
        {"comes in", &TourWays::ComeIn, "The hall, a, seen: a"},
        {"opens a picture", &TourWays::OpenPicture, "The hall, a, a medium, seen: a"},
        {"answers a question", &TourWays::AnswerQuestion, "The hall, a, points: 1, seen: a"},
        {"goes on", &TourWays::GoOn, "The hall, b, points: 1, seen: a b"},
        {"goes back", &TourWays::GoBack, "The hall, a, points: 1, seen: a b"},
        {"stars the tour", &TourWays::StarIt, "The hall, a, points: 1, seen: a b"},
        {"follows a link", &TourWays::FollowLink, "The yard, a, seen: a"},
        {"comes back by a link", &TourWays::FollowLink, "The hall, a, points: 1, seen: a b"},
        {"leaves by a link", &TourWays::FollowLink, "The yard, a, seen: a"},
        {"comes back from the menu", &TourWays::ComeBackToTheStar, "The hall, a, points: 1, seen: a"},
    };
    for (auto& deed : deeds) {
        (this->*deed.act)();
        EXPECT_EQ(Sight(), deed.seen) << deed.name;
    }
    // The hall is entered three times and the yard twice, yet two entries are expected.
    EXPECT_EQ(TourLists::xmlFilesOnline.Size(), 2) << "each tour was seen once, whatever led to it";
}

TEST_P(TourWays, ItsCardLeadsBackToTheSamePlaceAlsoInANewVersion) {
    for (auto act : {&TourWays::ComeIn, &TourWays::OpenPicture, &TourWays::AnswerQuestion, &TourWays::GoOn}) {
        (this->*act)();
        (void)Sight();
    }
    // Tours on a server are read once.
    const std::string newest = GetParam().place == TourWay::Server ? "The hall" : "The new hall";
    // For a server both titles are "The hall", so both rounds put the files again and expect no
    // new start. Otherwise the first round returns to the unchanged tour, and the second must load
    // the new one.
    for (const std::string& title : {std::string("The hall"), newest}) {
        if (title == newest) GetParam().Put(content, served, "hall", "The new hall");
        int loaded = 0;
        Subscription counting = EventManager::onTourStart.Add([&] { loaded++; });
        Session().ShowMenu(false);
        MainMenu::The().ShowMenuItem("Storage"); // looks for new packages
        PreviewCard* card = FirstCard("Online");
        EXPECT_TRUE(
            world.StepUntil([&] { return card->GetObject().FindBelow("Title")->Get<Label>()->Text() == title; }));
        card->ClickPlay();
        (void)world.StepUntil([&] { return TourState::open.tourDict["tour_title"] == title; });
        EXPECT_EQ(Sight(), title + ", b, points: 1, seen: a b");
        // The bool counts as 0 or 1, so a tour that starts twice fails too.
        EXPECT_EQ(loaded, title == "The new hall");
    }
    if (GetParam().place != TourWay::Disk) return;
    WriteFile(content / "Tours/hall/pano.xml", "<tour>");
    Session().ShowMenu(false);
    PreviewCard* card = FirstCard("Online");
    // The click must come after the card has noticed the unclosed tag, which shows as a text in
    // "Reason".
    EXPECT_TRUE(world.StepUntil([&] { return !card->GetObject().FindBelow("Reason")->Get<Label>()->Text().empty(); }));
    card->ClickPlay();
    EXPECT_EQ(Sight(), "The new hall, b, points: 1, seen: a b") << "the card has said that the file is damaged";
    EXPECT_FALSE(ErrorManager::The().IsShowing());
}

// The printed parameter becomes part of the test name, so each one must print as a unique name of
// letters, digits and underscores.
INSTANTIATE_TEST_SUITE_P(Player, TourWays, testing::ValuesIn(everyTourWay), testing::PrintToStringParamName());

} // namespace
} // namespace lumora
