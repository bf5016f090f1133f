#include "content/InternetManager.h"
#include "content/SimpleTcpServer.h"
#include "foundation/ports/EventManager.h"
#include "support/PlainTour.h"
#include "support/ScriptedPage.h"
#include "ui/InterfaceWorld.h"
#include "ui/dialogs/DialogManager.h"
#include "ui/dialogs/ErrorManager.h"
#include "ui/keyboard/WebKeyboardManager.h"
#include "ui/web/TourPages.h"
#include "ui/web/WebViewHandler.h"
#include "ui/web/WebViewHolder.h"
#include "xr/devices/ControllerButtons.h"
#include "xr/pointing/WebViewStickScroll.h"

namespace lumora {

namespace {

struct PagesTest : InterfaceWorld {
    PagesTest() {
        TourState::currentTourType = TourType::Storage;
        WebViewHolder::Build();
    }
    ~PagesTest() override { InternetManager::internetAccessible = true; }
    WebViewHolder& Panel() { return WebViewHolder::The(); }
    PageFrame& Frame() { return *Panel().GetObject().GetBelow<PageFrame>(); }
    ScriptedPage& Page() { return *pages.Open().at(0); }
    void Show(const std::string& address) {
        Panel().ShowWebView(address);
        world.Step();
        Page().Arrive();
        world.Step();
        Page().Heard();
    }

    ScriptedPage::All pages;
    PlainTour tour;
};

} // namespace

TEST_F(PagesTest, ATourReachesTheWebAndItsOwnFolder) {
    std::string own = SimpleTcpServer::GetLocalUrl(""), folder = TourState::loadingXmlPath;
    const std::pair<std::string, std::string> stored[] = {{"./a b/c.html?x=1", own + "a%20b/c.html?x=1"},
                                                          {folder + "c.html", own + "c.html"},
                                                          {"//example.org/", "https://example.org/"},
                                                          {"file:///etc/passwd", ""},
                                                          {"../other/c.html", ""},
                                                          {" JavaScript:alert(1)", ""}};
    for (auto& [named, opened] : stored) EXPECT_EQ(PageAddressOf(named).Text(), opened) << named;
    world.Logged("Refused");

    TourState::currentTourType = TourType::Online;
    TourState::SetTour(Address::OfTour("https://example.org/tour/"));
    EXPECT_EQ(PageAddressOf("./c.html").Text(), "https://example.org/tour/c.html");
    EXPECT_EQ(PageAddressOf(folder + "c.html").Text(), "");
    EXPECT_TRUE(IsPageOfTour("https://example.org/tour/c.html"));
    EXPECT_FALSE(IsPageOfTour("https://example.org/tourists.html"));
}

TEST_F(PagesTest, TheAddressSaysHowLargeThePanelIs) {
    const std::pair<const char*, const char*> cases[] = {{"a?vrres=1920,1080&vrfov=60&vrdistance=3", "1920x1080 60 3"},
                                                         {"a?vrres=5000,2500&vrfov=5&vrdistance=50", "1000x500 10 20"},
                                                         {"a?vrres=32,24&vrfov=100&vrdistance=0.5", "1000x750 80 1"},
                                                         {"a?vrres=1920&vrfov=60#top", "1920x800 10 2"},
                                                         {"a?vrres=0,5&VRFOV=60", "1200x800 50 2"},
                                                         {"a?vrres=1920,", "1200x800 50 2"}};
    for (auto [address, wanted] : cases) {
        auto [size, fov, distance] = WebViewHolder::SizesFor(address);
        EXPECT_EQ(fmt::format("{}x{} {} {}", size.x, size.y, fov, distance), wanted) << address;
    }
    Use(Way::Laser);
    Show("https://example.org/?vrfov=60&vrdistance=3");
    auto corners = Frame().Get<Rectangle>()->WorldCorners();
    EXPECT_NEAR(glm::distance(corners[0], corners[3]), 6 * std::tan(glm::radians(30.0)), 0.01);
    EXPECT_NEAR(glm::distance(Frame().GetObject().Position(), rig.head->Position()), 3, 0.01);
    EXPECT_EQ(Page().looks.size, glm::ivec2(1200, 800));
}

TEST_F(PagesTest, OnePageIsOpenAndOnlyTheViewersClosingIsRepeated) {
    Show("https://example.org/a");
    Show("https://example.org/b");
    EXPECT_EQ(pages.Open().size(), 1u);
    ASSERT_EQ(session.clicks.size(), 1u);
    EXPECT_TRUE(RecordedSession::Repeat(session.clicks[0]));
    EXPECT_FALSE(Panel().IsOpen());

    Show("https://example.org/c");
    EventManager::onResetPanorama();
    world.Step();
    EXPECT_EQ(pages.Open().size(), 0u);
    EXPECT_EQ(session.clicks.size(), 1u);

    Show("https://example.org/d");
    Work("WebViewHolder/Panel/Canvas/Window/Close");
    EXPECT_FALSE(Panel().IsOpen());
}

TEST_F(PagesTest, AnOpenPageGoesIntoTheHeadsetAndBackWithItsViewer) {
    Show("https://example.org/");
    Use(Way::Laser);
    EXPECT_NEAR(glm::distance(Frame().GetObject().Position(), rig.head->Position()), 2, 0.01);
    EXPECT_EQ(Page().Heard().find("load"), std::string::npos) << "it stays as it is";
    script->next.head->rotation = Euler(0, 150, 0);
    ControllerButtons::headsetWornEvent();
    world.Run(0.1);
    glm::vec3 ahead = Frame().GetObject().Position() - rig.head->Position();
    EXPECT_GT(glm::dot(Normalised(ahead), rig.head->Forward()), 0.9f) << "somebody else has put it on";
    XRManager::The().StopXR();
    world.Run(0.5);
    way = Way::Mouse;
    Work("WebViewHolder/Panel/Canvas/Window/Close");
    EXPECT_FALSE(Panel().IsOpen());
}

TEST_F(PagesTest, ThePanelSaysWhatIsWrongAndTriesAgain) {
    Show("https://example.org/");
    for (auto [kind, word] : {std::pair(PageFailure::NoBrowser, "Chromium"), {PageFailure::Hangs, "does not answer"}}) {
        Page().onFailed({kind});
        EXPECT_NE(Frame().GetObject().FindBelow("Text")->Get<Label>()->Text().find(word), std::string::npos);
    }
    InternetManager::internetAccessible = false;
    Page().onFailed({PageFailure::NotLoaded});
    EXPECT_TRUE(Frame().Failure().starts_with("An internet connection is needed"));
    world.Step();
    Work(*Frame().GetObject().FindBelow("Again"));
    EXPECT_EQ(Page().Heard(), "load https://example.org/");
    EXPECT_TRUE(world.Logged("[PageFrame] https://example.org/"));
}

TEST_F(PagesTest, ADeadLinkLeadsBackToItsPageOrIsTriedAgain) {
    Show("https://example.org/");
    for (auto [button, order] :
         {std::pair("Back", "history.back()"), {"Again", R"(location.replace("https://example.org/dead"))"}}) {
        Page().onFailed({PageFailure::NotLoaded, {}, "https://example.org/dead"});
        world.Step();
        Work(*Frame().GetObject().FindBelow(button));
        EXPECT_NE(Page().Heard().find(order), std::string::npos) << button;
        Page().Arrive();
        EXPECT_EQ(Frame().GetState(), PageFrame::State::Shown);
    }
    EXPECT_TRUE(world.Logged("[PageFrame] https://example.org/dead"));
}

TEST_F(PagesTest, PagesOfATourThatFailAreNamedToItsAuthor) {
    std::string mistake;
    auto listening = EventManager::onAuthorError.Add([&](auto& text) { mistake = text; });
    for (auto* id : {"", "W"}) {
        Panel().ShowWebView("./lost page.html", id);
        world.Step();
        Page().onFailed({PageFailure::NoBrowser});
        EXPECT_EQ(mistake, "") << "that is no mistake of the tour";
        Page().onFailed({PageFailure::NotLoaded, {Failure::Kind::Unknown, "net::ERR"}});
        EXPECT_EQ(mistake, *id ? "The page \"W\" (lost page.html) is left out: there is no such file" : "");
    }

    bool shown = true;
    auto seeing = EventManager::onMediaShown.Add([&](auto&, bool now) { shown = now; });
    auto answerWith = [&](int status) {
        Panel().ShowWebView("https://example.org/x", "W");
        world.Step();
        Page().status = status;
        Page().Arrive();
        world.Step();
    };
    answerWith(404);
    EXPECT_FALSE(shown);
    EXPECT_EQ(mistake, "The page \"W\" (https://example.org/x) is left out: the server answers with status 404");
    mistake.clear();
    answerWith(200);
    EXPECT_TRUE(shown);
    EXPECT_EQ(mistake, "");
    Page().onFailed({.link = SimpleTcpServer::GetLocalUrl("gone.html")});
    EXPECT_EQ(mistake, "The link in the page \"W\" (gone.html) is left out: there is no such file");
    EXPECT_TRUE(world.Logged("lost") && world.Logged("gone"));
}

TEST_F(PagesTest, AQuestionOfThePageIsPutToTheUser) {
    DialogManager::Build();
    Show("https://example.org/");
    std::string answers;
    for (bool yes : {true, false}) {
        Page().ask("Really send?", true, [&](bool answer) { answers += answer ? "yes " : "no "; });
        world.Run(0.5);
        EXPECT_EQ(ErrorManager::The().Panel().message->GetLabel().Text(), "Really send?");
        yes ? ErrorManager::The().OK() : ErrorManager::The().Cancel();
    }
    Page().ask("Your name, please", false, [&](bool) { answers += "read "; });
    world.Run(0.5);
    auto& panel = ErrorManager::The().Panel();
    EXPECT_EQ(panel.GetObject().GetAllBelow<VRButton>().size(), 1u);
    ErrorManager::The().OK();
    Page().ask("Really send?", true, [&](bool answer) { answers += answer ? "yes " : "no "; });
    EventManager::onTourStart();
    EXPECT_EQ(answers, "yes no read no ") << "another tour takes the page and its question away";
}

TEST_F(PagesTest, InAHeadsetTheLaserClicksTheStickScrollsAndKeysComeForAField) {
    WebKeyboardManager::Build();
    Use(Way::Laser);
    Show("https://example.org/");
    Work(Frame().View().GetObject());
    EXPECT_EQ(Page().Heard(), "down 600,400 | up 600,400");
    EXPECT_TRUE(WebViewStickScroll::PointerOverWebView());

    script->next.controllers.right->stick = {0.25f, -1};
    world.Step();
    script->next.controllers.right->stick = {0.29f, 0.29f};
    world.Run(0.1);
    EXPECT_EQ(Page().Heard(), "scroll 0,16");

    Page().onFieldFocus(true);
    world.Run(0.5);
    auto labels = At("Keyboard").GetAllBelow<Label>();
    auto q = std::ranges::find(labels, "q", &Label::Text);
    ASSERT_NE(q, labels.end());
    Work((*q)->GetObject());
    EXPECT_EQ(Page().Heard(), "key q");
    Page().onFieldFocus(false);
    EXPECT_FALSE(IsThere("Keyboard/Keys"));
}

TEST_F(PagesTest, AFingerScrollsWhereTheMouseDrags) {
    Show("https://example.org/?vrres=600,400");
    world.input.TouchDown(0, {640, 360});
    world.Step();
    world.input.TouchMove(0, {640, 400});
    world.Step();
    world.input.TouchUp(0);
    world.Run(1);
    EXPECT_EQ(Page().Heard(), "scroll 0,40");

    world.input.MoveMouse({640, 360});
    world.Run(0.1);
    world.input.Press();
    world.Step();
    world.input.MoveMouse({640, 400});
    world.Step();
    world.input.Release();
    world.Step();
    EXPECT_EQ(Page().Heard(), "down 300,200 | up 300,160");
}

TEST_F(PagesTest, ALinkOpensInTheDialogsPanelOrItsOfflinePage) {
    auto& handler = Object::Create("Policy").Add<WebViewHandler>();
    Label& text = Look::AddText("Text", Rectangle::Create("Box", Canvas::CreateOnScreen("Canvas"), {400, 26}), {}, {});
    text.SetStyle(Look::text);
    text.SetText("<link=\"https://example.org/?a&b\">Our policy</link> and more");
    text.GetObject().Add<HyperlinkAuto>().webView = handler.GetObject();
    ClickAt({800, 360});
    EXPECT_FALSE(handler.isVisible);
    ClickAt({460, 360});
    EXPECT_EQ(Page().address, "https://example.org/?a&b");

    InternetManager::internetAccessible = false;
    handler.offlineHtml = "{{refresh}} {{url}}";
    handler.LoadAndShowUrl("https://example.org/?a&b", 1);
    EXPECT_EQ(Page().html, "Refresh https://example.org/?a&amp;b");
    handler.Hide();
    world.Step();
    EXPECT_EQ(pages.Open().size(), 0u);
}

TEST_F(PagesTest, ADialogsPageGoesIntoTheHeadsetAndBackWithItsViewer) {
    auto& handler = Object::Create("Policy").Add<WebViewHandler>();
    handler.LoadAndShowUrl("https://example.org/", 1, {.worldPos = rig.head->Position(), .distance = 3});
    auto middle = [&] { return handler.GetObject().GetBelow<PageFrame>()->GetObject().Position(); };
    glm::vec3 onScreen = middle();
    Use(Way::Laser);
    EXPECT_NEAR(glm::distance(middle(), rig.head->Position()), 3, 0.01);
    XRManager::The().StopXR();
    world.Run(0.5);
    EXPECT_EQ(middle(), onScreen);
}

} // namespace lumora
