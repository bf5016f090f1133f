#include "LUMO-Skin-Core/SealedText.h"
#include "content/SimpleTcpServer.h"
#include "skin/SkinWorld.h"
#include "skin/films/SkinElementVideo.h"
#include "skin/logic/SkinActions.h"
#include "skin/pages/SkinElementWebPlayer.h"
#include "state/tour/Navigator.h"
#include "support/ScriptedPage.h"

namespace lumora {

namespace {

struct SkinPagesTest : SkinWorld, Navigator {
    SkinPagesTest() {
        Display::Resize(320, 180);
        Navigator::PlugIn();
        TourState::currentTourType = TourType::Storage;
    }
    void ShowMenu(bool) override { menus++; }

    static std::string Frame(std::string_view source) { return fmt::format("<iframe src=\"{}\"></iframe>", source); }
    static std::string Text(std::string_view id, std::string_view text, std::string more = {}) {
        return Xml(id, "text", fmt::format("<text>{}</text>{}", EscapeHtml(text), more));
    }
    void WearAndWait(const std::string& elements) {
        Wear(elements, "<variable><name>said</name><type>text</type></variable>");
        Settle();
    }
    void Settle() {
        world.Run(0.1);
        for (auto* page : pages.Open()) page->Arrive();
    }
    void SetVisible(std::string_view id, bool on) {
        Element(id).SetVisible(on);
        Settle();
    }
    ScriptedPage& Page() { return *pages.Open().at(0); }
    /// The last letter of each open page's address.
    std::string OpenPages() {
        std::string letters;
        for (auto* page : pages.Open()) letters += page->address.back();
        return letters;
    }
    void Send(std::string_view name, std::string_view value) {
        Page().onMessage(fmt::format(R"({{"type":"setVariableValue","name":"{}","value":"{}"}})", name, value));
    }

    ScriptedPage::All pages;
    int menus = 0;
    std::string told;
    Subscription listening = EventManager::onWebEvent.Add([this](auto& address, auto& title, auto& what, float) {
        told += fmt::format("{} {} {};", what, address, title);
    });
};

} // namespace

TEST_F(SkinPagesTest, ADocumentShowsInItsElementEachTimeThatThisIsShown) {
    Path folder = TourState::loadingXmlPath.substr(std::string("file://").size());
    WriteFile(folder / "red.pdf", "%PDF-1.4\n1 0 obj<</Type/Catalog/Pages 2 0 R>>endobj\n"
                                  "2 0 obj<</Type/Pages/Kids[3 0 R]/Count 1/MediaBox[0 0 400 300]>>endobj\n"
                                  "3 0 obj<</Type/Page/Parent 2 0 R/Contents 4 0 R>>endobj\n"
                                  "4 0 obj<</Length 25>>stream\n1 0 0 rg 0 0 400 300 re f\nendstream endobj\n"
                                  "trailer<</Root 1 0 R>>\n");
    Wear(Xml("leaflet", "pdf", "<width>1280</width><height>720</height><visible>0</visible>"));
    Element("leaflet").SetValue("red.pdf", "0");
    for (bool shown : {true, false, true}) {
        Element("leaflet").SetVisible(shown);
        world.Run(0.1);
        auto isRed = [] { return bool(Shows(Display::Capture(), {160, 110}, {255, 0, 0}, 8)); };
        EXPECT_EQ(shown, world.StepUntil(isRed, shown ? 10 : 0.2));
    }
}

TEST_F(SkinPagesTest, ATextBecomesAPageAndATextAgain) {
    WearAndWait(Text("box", Frame("https://example.org/?a&amp;b")));
    EXPECT_EQ(Page().Heard(), "load https://example.org/?a&b");
    EXPECT_TRUE(Page().looks.transparent);
    for (auto same : {"https://example.org/?a&b", "javascript:alert(1)"}) Element("box").SetValue(Frame(same));
    EXPECT_EQ(Page().Heard(), "");

    Element("box").elementControl->SetVolume(0.5f);
    Settle();
    EXPECT_EQ(Page().looks.volume, 0.25f);
    Element("box").elementControl->Mute();
    Element("box").SetValue("<WEB><p>Hello</p>");
    Settle();
    EXPECT_EQ(Page().looks.volume, 0);
    EXPECT_TRUE(Page().html.ends_with("<body><p>Hello</p></body></html>"));
    Element("box").SetValue("Hello");
    Settle();
    EXPECT_EQ(OpenPages(), "");
    EXPECT_EQ(told, "Open https://example.org/?a&b Untitled;Close https://example.org/?a&b Untitled;");
}

TEST_F(SkinPagesTest, PagesComeWhenTheyAreSeenAndTheLastTwoHiddenOnesAreKept) {
    std::string hidden = "<visible>0</visible>";
    WearAndWait(Text("a", Frame("a"), hidden) + Text("b", Frame("b"), hidden) + Text("c", Frame("c"), hidden) +
                Text("d", Frame("d"), hidden + "<cssstyles>vr-web-retain: false</cssstyles>") +
                Text("e", Frame("e"), hidden + "<cssstyles>vr-web-preload: true</cssstyles>"));
    EXPECT_EQ(OpenPages(), "e");
    for (auto id : {"a", "b", "c", "d"})
        for (bool on : {true, false}) SetVisible(id, on);
    ASSERT_EQ(OpenPages(), "bc");
    EXPECT_FALSE(Page().looks.seen || Page().looks.volume > 0);

    Page().Heard();
    SetVisible("b", true);
    EXPECT_EQ(Page().Heard(), "");
    EXPECT_TRUE(Page().looks.seen && Page().looks.volume == 1);
    Element("c").SetValue(Frame("x"));
    EXPECT_EQ(OpenPages(), "bc");
    SetVisible("c", true);
    EXPECT_EQ(OpenPages(), "bx");

    SetVisible("b", false);
    Page().Heard();
    told.clear();
    EventManager::onNextVisitor(false);
    Settle();
    EXPECT_EQ(OpenPages(), "x") << "what is hidden belongs to the visitor before";
    EXPECT_TRUE(Page().Heard().starts_with("load ")) << "and so did this one's login";
    EXPECT_TRUE(told.starts_with("Close ") && told.find(";Open ") != told.npos) << "each visitor counts: " << told;
    SetVisible("c", false);
    EXPECT_EQ(OpenPages(), "x");
}

TEST_F(SkinPagesTest, APlacedPageNeedsNoInterface) {
    auto& player = Object::Create("Board").Add<SkinElementWebPlayer>();
    player.webUrl = "https://example.org/";
    Settle();
    EXPECT_EQ(Page().Heard(), "load https://example.org/");
    EXPECT_EQ(Page().looks.size, glm::ivec2(800, 600));
    EXPECT_EQ(player.pageTitle, "Untitled");
}

TEST_F(SkinPagesTest, OnlyTheToursOwnPagesGiveCommands) {
    WearAndWait(Text("box", Frame("page.html")));
    Send("vrscript", "exit()");
    EXPECT_EQ(menus, 1);

    // The page has followed a link to another site.
    Page().address = "https://example.org/";
    Send("said", "$(*said)'); exit(); ('"), Send("VRScript", "exit()"), Send("lumo_cmd_exit", "true");
    Send("Score", "999");
    EXPECT_EQ(SkinVariables::GetNumber("score"), 0);
    EXPECT_EQ(Unseal(SkinVariables::GetText("said")), "$(*said)'); exit(); ('");

    // A value from such a page is treated as plain text in pages and scripts. A page that contains it is no longer
    // trusted.
    Send("said", "<i>'");
    Element("box").SetValue("<web>$(*said)");
    Settle();
    EXPECT_EQ(Page().html.find("<i>"), std::string::npos);
    Send("vrscript", "exit()");
    EXPECT_EQ(menus, 1);
    Page().Heard();
    SkinActions::GotoUrl(Element("box"), "javascript:greet('$(*said)')", "box");
    EXPECT_EQ(Page().Heard(), R"(run greet('\u003c\u0069\u003e\u0027'))");
}

TEST_F(SkinPagesTest, APageThatShowsWhoLooksTellsNobodyWithoutConsent) {
    preferences.userName.SetForThisRun("Ada Byron");
    for (bool consent : {false, true}) {
        preferences.consentDataStorage.SetForThisRun(consent);
        WearAndWait(Text("box", "<web>$(*lumo_user_name)"));
        EXPECT_NE(Page().html.find("Ada Byron"), std::string::npos);
        EXPECT_EQ(Page().html.find("default-src 'none'") == std::string::npos, consent);
        Page().Heard();
        SkinActions::GotoUrl(Element("box"), "javascript:greet('$(*lumo_user_name)')", "box");
        EXPECT_EQ(Page().Heard() == "run greet('')", !consent);
    }
}

TEST_F(SkinPagesTest, AHostedFilmLivesInItsPageWhileItIsSeen) {
    WearAndWait(Xml("film", "video", "<videotype>vimeo</videotype><videoid>123</videoid><muted>1</muted>"));
    auto commands = [&] { return Replace(Page().Heard(), "run if(typeof videoCommand==='function')videoCommand", ""); };
    EXPECT_NE(Page().html.find("/video/123?autoplay=0&loop=0&muted=1"), std::string::npos);
    EXPECT_EQ(commands(), "load https://film.lumora.invalid/ | ('mute',0)");

    ElementControl& control = *Element("film").elementControl;
    Page().onMessage(R"({"type":"playing"})");
    Page().onMessage(R"({"type":"timeupdate","currentTime":4,"duration":9})");
    EXPECT_TRUE(Element("film").active && control.Media().duration == 9);
    control.SeekMedia(2), control.UnMute(), control.Stop();
    Element("film").SetValue("123");
    EXPECT_EQ(commands(), "('seek',6) | ('unmute',0) | ('pause',0) | ('seek',0)");
    for (auto [state, volume] : {std::pair(AppState::Menu, 0), {AppState::Tour, 1}}) {
        StateManager::appState = state;
        world.Run(0.1);
        EXPECT_EQ(Page().looks.volume, volume);
    }

    SetVisible("film", false);
    EXPECT_EQ(OpenPages(), "");
    Element("film").SetValue("456");
    SetVisible("film", true);
    EXPECT_NE(Page().html.find("/video/456?"), std::string::npos);
}

} // namespace lumora
