#include "library/EasyUrl.h"

#include "library/LibraryWorld.h"
#include "support/WebServer.h"

namespace lumora {
namespace {

struct EasyUrlTest : LibraryWorld {
    EasyUrlTest() {
        server.Serve("/t/index.html", {R"(<html><script>pano.readConfigUrl("my tour.xml")</script></html>)"});
        server.Serve("/t/my tour.xml", {TourText("By its page")});
        server.Serve("/k/tour.xml", {TourText("By its folder")});
        KeyValueStore::Get().SetText("EasyUrlPath", server.Address("/lookup"));
    }
    void OpenPanel() {
        OpenMenu();
        Work(sheet + "Tools/AddTour");
    }
    static EasyUrl& Panel() { return EasyUrl::The(); }
    /// The panel's status after its search is over.
    std::string Status() {
        EXPECT_TRUE(world.StepUntil([] { return Panel().typeButton->Interactable(); }));
        return Panel().statusText->Text();
    }
    WebServer server;
};
using EasyUrlInEveryWay = InEveryWay<EasyUrlTest>;
INSTANTIATE_TEST_SUITE_P(, EasyUrlInEveryWay, everyWay, testing::PrintToStringParamName());

TEST_P(EasyUrlInEveryWay, APastedAddressBecomesACardAndThenASeenTour) {
    world.input.SetClipboard(server.Address("/k/tour.xml") + "\nand more");
    OpenPanel();
    Work(sheet + "PanelPlace/AddTour/Top/Paste");
    Work(sheet + "PanelPlace/AddTour/Input/Find");
    ASSERT_TRUE(Shows("By its folder"));
    Work(PartOf(0, "Face"));
    EXPECT_TRUE(TourLists::xmlFilesOnline.Has(server.Address("/k/tour.xml")));
}

TEST_F(EasyUrlTest, EveryFormOfAddressLeadsToItsTourOrToTheReason) {
    Store("../else where", "On a disk");
    server.Serve("/page.html", {"<html>No tour</html>"});
    OpenPanel();
    world.input.Type(server.Address("/t/index.html"));
    world.Step();
    Press(Key::Enter);
    EXPECT_TRUE(Shows("By its page"));
    const std::pair<std::string, const char*> found[] = {
        {server.Address("/k").substr(7), "By its folder"},
        {(content / "../else where").string(), "On a disk"},
        {"https://" + (content / "../else where").string(), "On a disk"},
        {"FILE://" + (content / "../else%20where/pano.xml").string(), "On a disk"}};
    for (auto& [typed, title] : found) {
        Panel().ExecuteInput(typed);
        EXPECT_EQ(Status(), "") << typed;
        EXPECT_TRUE(Shows(title)) << typed;
    }
    const std::pair<std::string, const char*> refused[] = {
        {"https://", "Error: invalid web address"},  {"two words", "Error: invalid web address"},
        {server.Address("/gone.xml"), "nothing at"}, {server.Address("/page.html"), "web page"},
        {"/no/such/folder", "There is nothing at"},  {std::string(608, 'a'), "Maximum length of URL (512)"}};
    for (auto& [typed, reason] : refused) {
        Panel().ExecuteInput(typed);
        EXPECT_HAS(Status(), reason);
        EXPECT_TRUE(Cards().empty()) << typed;
    }
    for (std::string typed : {" words", "/gone"}) {
        Panel().tourInputField->SetText(server.Address("/t") + typed);
        Panel().tourInputField->Activate();
        world.Step();
        Press(Key::Enter);
        EXPECT_NE(Status(), "");
        world.Run(0.1);
        EXPECT_EQ(Pointers::Get().Selected(), &Panel().tourInputField->GetObject()) << "it can be corrected at once";
    }
}

TEST_F(EasyUrlTest, WhatIsDroppedOntoTheWindowIsLookedForLikeATypedAddress) {
    Store("../else where", "Dropped");
    OpenMenu("Storage");
    world.input.Next().dropped = (content / "../else where").string();
    world.Step();
    EXPECT_TRUE(Shows("Dropped"));
    world.input.Next().dropped = (content / "../else where/a.png").string();
    world.Step();
    EXPECT_HAS(Status(), "There is nothing at");
}

TEST_F(EasyUrlTest, WhatWasFoundStaysInTheListOfThisDeviceUntilItIsDeleted) {
    Store("own", "In the folder");
    OpenPanel();
    Panel().ExecuteInput(server.Address("/k"));
    ASSERT_TRUE(Shows("By its folder"));
    OpenMenu("Storage");
    ASSERT_TRUE(Shows("In the folder|By its folder"));
    Work(PartOf(1, "Bin"));
    EXPECT_EQ(TextOf(1, "What"), "The tour itself stays.");
    Work(PartOf(1, "Delete"));
    EXPECT_TRUE(Shows("In the folder"));
    OpenMenu("Storage");
    EXPECT_TRUE(Shows("In the folder"));
}

TEST_F(EasyUrlTest, AKeywordIsLookedUp) {
    OpenPanel();
    Panel().SwitchType("easy");
    const std::pair<std::string, const char*> replies[] = {
        {"<easyurl><url/></easyurl>", "No virtual tour found for this keyword"},
        {"<easyurl>", "Error retrieving URL: "},
        {fmt::format("<r><easyurl><url/><url address='{}'/></easyurl></r>", server.Address("/k/tour.xml")), ""}};
    for (auto& [reply, status] : replies) {
        server.Serve("/lookup", {reply});
        Panel().ExecuteInput("sea & sky");
        EXPECT_EQ(Panel().statusText->Text(), "Retrieving URL for keyword: sea & sky");
        EXPECT_FALSE(Panel().typeButton->Interactable());
        EXPECT_HAS(Status(), status);
    }
    EXPECT_TRUE(Shows("By its folder"));
    EXPECT_EQ(server.Requests().front().body, "keyword=sea%20%26%20sky");
    Panel().SwitchType("type");
    EXPECT_EQ(Panel().tourInputField->Text(), "https://");
    Panel().SwitchType("easy");
    EXPECT_EQ(Panel().tourInputField->Text(), server.Address("/k/tour.xml"));
    Panel().ExecuteInput("  " + server.Address("/t/index.html"));
    EXPECT_TRUE(Shows("By its page"));
}

TEST_F(EasyUrlTest, ALookupIsCalledOffOrNeverBegins) {
    server.Hang("/lookup");
    OpenPanel();
    Panel().SwitchType("easy");
    Panel().ExecuteInput("word");
    Panel().CancelOrClear();
    EXPECT_TRUE(!Panel().executeRoutine.Running() && Panel().typeButton->Interactable());
    Panel().ExecuteInput(" ");
    EXPECT_EQ(Status(), "Please enter a keyword");
    Panel().easyUrlPath.clear();
    Panel().ExecuteInput("word");
    EXPECT_HAS(Status(), "PANOKEY lookup is not available");
}

TEST_F(EasyUrlTest, AnotherDeviceNamesNoFileOutsideTheFolderForTours) {
    std::string stored = Store("a", "Stored"), other = Store("../private", "Private");
    OpenPanel();
    Panel().ExecuteInput(stored);
    RecordedSession::Click click = session.clicks.back();
    EXPECT_EQ(click.parameter, "storage://a/pano.xml");
    for (std::string text :
         {other, " " + other.substr(7), "https://" + other, std::string("storage://../private/pano.xml")}) {
        Menu().RemoveCards();
        session.Repeat({click.description, click.path, click.component, click.method, text});
        Status();
        EXPECT_TRUE(Cards().empty()) << text;
    }
    EXPECT_TRUE(world.Logged("leaves its folder"));
    session.Repeat(click);
    EXPECT_TRUE(Shows("Stored"));
}

TEST_F(EasyUrlTest, AnotherDeviceNamesNoServerOfThisMachineAndAWatchedOneAddsAndStarsNothing) {
    OpenPanel();
    std::string address = server.Address("/k/tour.xml");
    session.status.repeating = true;
    Panel().ExecuteInput(address);
    EXPECT_HAS(Status(), "network");
    EXPECT_TRUE(Cards().empty() && server.Requests().empty());

    session.status.near = session.status.viewing = true;
    Panel().ExecuteInput(address);
    ASSERT_TRUE(Shows("By its folder"));
    Cards().front()->SetFavorite(true);
    EXPECT_TRUE(TourLists::xmlFilesAdded.Empty() && TourLists::xmlFilesFavorites.Empty());
    session.status.viewing = false;
    Panel().ExecuteInput(address);
    ASSERT_TRUE(Shows("By its folder"));
    EXPECT_TRUE(TourLists::xmlFilesAdded.Has(address));
}

} // namespace
} // namespace lumora
