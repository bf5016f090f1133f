/*
 * Checks web pages and hosted films, both those pinned in a node and those that marks or scripts
 * open in WebViewHolder's panel. A test first writes records into TourState::open and then opens
 * the node, since that is what turns them into pages. The pages come from ScriptedPage: Heard()
 * hands over what a page was told since the last call, and onMessage speaks for the page, so a
 * test plays the page's side of the talk.
 */
#include "hotspots/HotspotModes.h"
#include "media/sound/AudioManager.h"
#include "panorama/PictureTour.h"
#include "state/tour/NodeMedia.h"
#include "support/ScriptedPage.h"
#include "ui/web/WebViewHolder.h"

namespace lumora {

namespace {

struct NodePagesTest : PictureTour {
    NodePagesTest() {
        WebViewHolder::Build();
        MediaHandler::Register(AudioManager::Build());
    }
    ~NodePagesTest() override {
        // These slots are static and outlive the fixture, so they are emptied before the next test
        // builds its own objects.
        NodeMedia::showImage = NodeMedia::showVideo = nullptr;
        HotspotModes::url.open = nullptr;
    }
    ScriptedPage& Page() { return *pages.Open().at(0); }

    ScriptedPage::All pages;
};

} // namespace

TEST_F(NodePagesTest, APageStandsWhereItsAuthorPutItAndEndsWithTheNode) {
    // Of the three records, the https frame alone may load something. The javascript address and
    // the plain words must not, which the loop over the open pages checks further down.
    for (const char* code : {"<iframe src=\"https://example.org/\">", "<iframe src=\"javascript:x\">", "words"}) {
        Record& record = TourState::open.webelementsDict["hall"].emplace_back();
        for (auto& [key, value] : Values{{"code", code}, {"pan", "20"}, {"tilt", "10"}, {"fov", "10"}, {"width", "0"}})
            record.Set(key, value);
    }
    Open();
    EXPECT_EQ(Page().Heard(), "load https://example.org/");
    // A width of 0 gives a page of 800 by 600, so the click in its middle arrives as 400,300.
    EXPECT_EQ(Page().looks.size, glm::ivec2(800, 600));
    Page().Arrive();
    auto at = [](float pan, float tilt) { return Camera::Main()->WorldToScreen(PanTiltPoint(pan, tilt, 9)); };
    Image seen = Seen();
    // A fov of 10 around pan 20 puts the edge at 25: half a degree inside is the white page, half
    // a degree outside the node's picture.
    EXPECT_TRUE(Shows(seen, at(24.5f, 10), {255, 255, 255}));
    EXPECT_TRUE(Shows(seen, at(25.5f, 10), hall));
    world.Run(0.3); // nobody clicks as soon as a place appears
    world.input.MoveMouse(at(20, 10));
    world.Step();
    Click();
    EXPECT_EQ(Page().Heard(), "down 400,300 | up 400,300");
    for (auto* page : pages.Open()) EXPECT_EQ(page->Heard(), "");
    Open("garden");
    EXPECT_EQ(pages.Open().size(), 0u);
}

TEST_F(NodePagesTest, APageThatBothEyesNameStandsOnce) {
    TourState::open.eyeNodePairs = {{"hall", "garden"}};
    // Three records make two pages: a.html is named for both eyes and counts once, b.html is named
    // for one.
    for (auto [eye, letter] : {std::pair("hall", 'a'), {"garden", 'a'}, {"garden", 'b'}})
        TourState::open.webelementsDict[eye].emplace_back().Set("code",
                                                                fmt::format("<iframe src=\"./{}.html\">", letter));
    Open();
    EXPECT_EQ(pages.Open().size(), 2u);
}

TEST_F(NodePagesTest, APinnedHostedFilmPlaysInThePanelWhileItsNodeIsShown) {
    Record& film = TourState::open.videoDict["hall"].emplace_back();
    for (auto& [key, value] : Values{{"id", "film"}, {"url", "https://youtu.be/ID"}, {"x_url", "https://youtu.be/ID"}})
        film.Set(key, value);
    film.Set("loop", "2");
    Open();
    world.Run(0.1);
    // The address says loop=0 although the record asks for two rounds, because the second round is
    // started from outside the page: the first mediaended is answered with a seek to 0 and a play.
    EXPECT_NE(Page().html.find("/embed/ID?autoplay=1&controls=1&loop=0"), std::string::npos);
    Page().Arrive();
    // Takes away what loading told the page, so that the next Heard() holds just the answer to the
    // message.
    Page().Heard();
    for (const char* then : {"'seek',0) | run if(typeof videoCommand==='function')videoCommand('play'", ""}) {
        Page().onMessage(R"({"type":"mediaended"})");
        EXPECT_NE(Page().Heard().find(then), std::string::npos) << then;
    }
    EXPECT_FALSE(NodeState::mediaPlayingIsolated);
    Open("garden");
    EXPECT_EQ(pages.Open().size(), 0u);
}

TEST_F(NodePagesTest, AMarkHearsThatItsPageIsClosedButNotThatItsPlaceIsLeft) {
    Add("task", {{"x_mode", "url"}, {"x_url", "https://example.org/"}, {"lumo_h_onclose", "menu()"}});
    Open();
    // The order matters. The second way leaves "Another page" open, so the third closes a page
    // that is not the mark's, and the script must not run again. The fourth starts with a new
    // click on the mark.
    struct {
        std::function<void()> close;
        std::vector<std::string> asked;
    } ways[] = {{[] { WebViewHolder::The().HideWebView(); }, {"menu"}},
                {[] { WebViewHolder::The().ShowHtmlView("Another page"); }, {"menu"}},
                {[] { WebViewHolder::The().HideWebView(); }, {}},
                {[this] { Open("garden"); }, {}}};
    for (auto& [close, wanted] : ways) {
        asked.clear();
        world.Run(1);
        if (!WebViewHolder::The().IsOpen()) Click(Mark("task"));
        ASSERT_TRUE(WebViewHolder::The().IsOpen());
        EXPECT_TRUE(asked.empty());
        close();
        world.Run(0.1);
        EXPECT_EQ(asked, wanted);
    }
}

TEST_F(NodePagesTest, APageThatAScriptOpensWaitsBehindTheMenu) {
    Add("task", {{"x_mode", "url"}, {"x_url", "https://example.org/"}});
    Add("late", {{"pan", "90"}, {"lumo_h_onstart", "wait(1); click(task)"}});
    Open();
    StateManager::appState = AppState::Menu;
    // Two seconds outlast the script's wait of one, so its click falls into the menu. It must be
    // put off, not dropped: the page opens once the tour is back.
    world.Run(2);
    EXPECT_FALSE(WebViewHolder::The().IsOpen());
    StateManager::appState = AppState::Tour;
    world.Run(0.1);
    EXPECT_TRUE(WebViewHolder::The().IsOpen());
}

TEST_F(NodePagesTest, NoPageStaysBehindTheOneThatTakesItsPlace) {
    auto& holder = WebViewHolder::The();
    // The first page's closing callback opens a third page while the second is taking its place.
    // Whichever wins, one page may remain.
    holder.ShowWebView("https://example.org/", {}, [&] { holder.ShowHtmlView("What follows"); });
    holder.ShowHtmlView("Another page");
    world.Run(0.1);
    EXPECT_EQ(pages.Open().size(), 1u);
}

TEST_F(NodePagesTest, AMarksHostedFilmAndThePanelEndTogether) {
    Add("film", {{"x_mode", "video"}, {"url", "ID"}, {"x_url", "https://youtu.be/ID"}});
    Open();
    // The film ends once by the page's own message and once by closing the panel; both must clear
    // mediaPlayingIsolated and leave no page open.
    for (bool byItsEnd : {true, false}) {
        world.Run(1);
        Click(Mark("film"));
        EXPECT_NE(Page().html.find("/embed/ID?autoplay=1&controls=1&loop=0"), std::string::npos);
        Page().Arrive();
        EXPECT_TRUE(NodeState::mediaPlayingIsolated);
        byItsEnd ? Page().onMessage(R"({"type":"mediaended"})") : WebViewHolder::The().HideWebView();
        world.Run(0.1);
        EXPECT_FALSE(NodeState::mediaPlayingIsolated);
        EXPECT_EQ(pages.Open().size(), 0u);
    }
}

} // namespace lumora
