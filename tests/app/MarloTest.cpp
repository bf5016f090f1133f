#include "app/Placeables.h"
#include "app/Player.h"
#include "content/InternetManager.h"
#include "editions/marlo/MarloMenu.h"
#include "engine/graphics/Display.h"
#include "engine/graphics/Renderer.h"
#include "engine/pointers/Pointers.h"
#include "engine/ui/Interface.h"
#include "engine/xr/DeviceServices.h"
#include "foundation/language/LanguageTools.h"
#include "foundation/ports/GuidedSession.h"
#include "foundation/ports/StartupFlags.h"
#include "foundation/ports/StateManager.h"
#include "state/tour/Navigator.h"
#include "state/tour/NodeState.h"
#include "state/tour/TourLists.h"
#include "support/FreshDevice.h"
#include "support/ScriptedHeadset.h"
#include "support/ScriptedPage.h"
#include "support/TestPaths.h"
#include "support/WebServer.h"
#include "ui/dialogs/DialogManager.h"
#include "ui/dialogs/ErrorManager.h"
#include "xr/devices/XRManager.h"

#include <gtest/gtest.h>

namespace lumora {

namespace {

constexpr glm::ivec2 upright{720, 1280}, onItsSide{1280, 720};

/// The whole program with this edition, without its window. The test plays the part of the web pages. A tour is on a
/// server.
struct MarloTest : testing::Test {
    MarloTest() {
        AddPlaceables();
        Customization::Get().Load("marlo");
        Customization::Get().appSettings.allowNetworking = false;
        StorageManager::Init({.shared = (world.folder / "home").string()});
        Preferences::Init();
        LanguageTools::Init();
        StartupSequence::firstPhaseDone = true;
        Display::Resize(onItsSide.x, onItsSide.y);
        std::string faces;
        for (int face = 0; face < 6; face++) faces += fmt::format(" tile{}url='face.png'", face);
        server.Serve("/pano.xml",
                     {"<tour start='a'><panorama id='a'><input tilesize='8'" + faces + "/></panorama></tour>"});
        server.Serve("/face.png", {EncodePng(Image(8, 8))});
    }
    ~MarloTest() override {
        DeviceServices::Use(nullptr);
        ResetStartupFlags();
        StateManager::Reset();
        NodeState::Reset();
        TourState::Reset();
        TourLists::Reset();
        InternetManager::internetAccessible = true;
        Display::Resize(onItsSide.x, onItsSide.y);
    }

    void Start(const std::string& tour = {}) {
        Player::BuildScene(tour);
        world.Run(4.5);
    }
    ScriptedPage& Menu() { return *pages.Open().front(); }
    ScriptedPage& Newest() { return *pages.Open().back(); }
    static void Post(ScriptedPage& page, std::string_view kind, const std::string& url = {}) {
        page.onMessage(fmt::format(R"({{"kind": "{}", "url": "{}", "title": "One"}})", kind, url));
    }
    bool MenuIsShown() {
        return world.StepUntil([] {
            return World::Get().FindByPath("Marlo")->Get<MarloMenu>()->IsShown() &&
                   StateManager::fadeState == FadeState::Visible;
        }) && Menu().looks.seen &&
               Display::Size() == upright;
    }
    bool TourIsShown() {
        return world.StepUntil([] {
            return StateManager::IsTour() && NodeState::extrasLoaded && StateManager::fadeState == FadeState::Visible;
        }) && !Menu().looks.seen &&
               Display::Size() == onItsSide;
    }
    void GoBack() {
        world.input.Press(Key::Escape);
        world.Step();
        world.input.Release(Key::Escape);
        world.Run(0.3);
    }

    WebServer server;
    FreshDevice world;
    ScriptedPage::All pages;
    Renderer renderer;
    Pointers pointers;
    Interface interface;
    std::shared_ptr<ScriptedHeadset> script = std::make_shared<ScriptedHeadset>();
    Headset headset{script};
};

TEST_F(MarloTest, FromThePageIntoAToursHeadsetAndBackToThePage) {
    Start();
    ASSERT_TRUE(MenuIsShown());
    XRManager::The().ToggleVR();
    ASSERT_TRUE(world.StepUntil([] { return XRManager::vrActive; }));
    world.Run(1);
    ASSERT_TRUE(!XRManager::vrActive && MenuIsShown()) << "in a headset nobody could press the page";
    Post(Menu(), "vrtours", server.Address("/pano.xml"));
    Post(Menu(), "vrtours", server.Address("/other.xml"));
    ASSERT_TRUE(TourIsShown());
    GoBack();
    ASSERT_TRUE(MenuIsShown());

    // The player's own button enters and leaves the viewer, and the tour goes on.
    Post(Menu(), "VRTours", server.Address("/pano.xml"));
    ASSERT_TRUE(TourIsShown());
    for (int turn = 0; turn < 2; turn++) {
        XRManager::The().ToggleVR();
        world.Run(1);
        GoBack();
    }
    EXPECT_TRUE(MenuIsShown()) << "back only leads out of a flat tour";
}

TEST_F(MarloTest, WhoGoesToTheMenuInTheViewerIsToldToTakeItOff) {
    Start();
    Post(Menu(), "vrtours", server.Address("/pano.xml"));
    ASSERT_TRUE(TourIsShown());
    // The second time, the viewer's view ends without an event.
    for (bool told : {true, false}) {
        XRManager::The().ToggleVR();
        world.Run(1);
        ASSERT_TRUE(XRManager::vrActive);
        Navigator::Get().ShowMenu(true);
        world.Run(3.5);
        EXPECT_TRUE(DialogManager::IsDialogOpen("vrexit"));
        if (!told) XRManager::vrActive = false;
        ASSERT_TRUE(MenuIsShown());
        EXPECT_FALSE(DialogManager::IsDialogOpen("vrexit"));
        if (told) Post(Menu(), "vrtours", server.Address("/pano.xml"));
        if (told) ASSERT_TRUE(TourIsShown());
    }
}

TEST_F(MarloTest, APageFromElsewhereCanOnlyBeClosed) {
    Start();
    ASSERT_TRUE(MenuIsShown());
    ServerSettings::ParseSettings(R"({"Settings": {"MarloMenuUrl": "https://menu.example/"}})", false);
    Post(Menu(), "events", "https://menu.example/events");
    ScriptedPage& page = Newest();
    ASSERT_NE(&page, &Menu());
    EXPECT_TRUE(page.asPhone && !Menu().looks.seen);

    for (auto* kind : {"vrtours", "webtours", "videos"})
        for (auto* address : {"https://evil.example/", "https://menu.example.evil.example/", "http://localhost/", ""}) {
            page.address = address;
            Post(page, kind, server.Address("/pano.xml"));
            EXPECT_EQ(&Newest(), &page) << kind << " by " << address;
        }
    page.address = "https://menu.example/events";
    for (auto* url : {"file:///etc/passwd", "javascript:alert(1)", "../lighthouse-point", "lighthouse", "storage://a"})
        for (auto* kind : {"vrtours", "events"}) Post(page, kind, url);
    for (auto* text : {"close", "[1]", R"({"url": "https://menu.example/"})", R"({"kind": "teapot"})"})
        page.onMessage(text);
    EXPECT_EQ(&Newest(), &page);
    EXPECT_TRUE(world.Logged("Error parsing JavaScript message") && world.Logged("Unknown content kind: teapot"));
    world.Step();
    EXPECT_TRUE(StateManager::IsMenu() && page.looks.seen);

    // A page that the menu has opened may open others. Closing a page also closes those that it has opened.
    Post(page, "Collections", "https://elsewhere.example/");
    ASSERT_NE(&Newest(), &page);
    Post(Newest(), "close");
    world.Step();
    EXPECT_EQ(pages.Open().size(), 1u);
    EXPECT_TRUE(MenuIsShown());
}

TEST_F(MarloTest, WhatDoesNotOpenGivesTheMenuBackAndSaysWhy) {
    Start();
    ASSERT_TRUE(MenuIsShown());
    Post(Menu(), "videos", "https://menu.example/film");
    Newest().onFailed({PageFailure::NotLoaded, {Failure::Kind::Unknown, "gone"}});
    world.Run(1);
    EXPECT_TRUE(MenuIsShown() && ErrorManager::The().IsShowing());
    GoBack();
    EXPECT_FALSE(ErrorManager::The().IsShowing());

    Post(Menu(), "vrtours", "a-tour-that-was-taken-away");
    world.Run(0.5);
    EXPECT_TRUE(MenuIsShown() && ErrorManager::The().IsShowing());
    GoBack();

    Post(Menu(), "vrtours", server.Address("/nowhere.xml"));
    world.Run(0.1);
    ASSERT_TRUE(MenuIsShown());
    EXPECT_TRUE(world.StepUntil([] { return ErrorManager::The().IsShowing(); }));
    EXPECT_TRUE(world.Logged("/nowhere.xml") && world.Logged("[PageFrame]"));
    GoBack();

    // A tour that is cancelled while it is looked for does not start either.
    server.Hang("/slow.xml");
    Post(Menu(), "vrtours", server.Address("/slow.xml"));
    world.Run(0.5);
    GoBack();
    EXPECT_TRUE(MenuIsShown());
    Post(Menu(), "vrtours");
    EXPECT_TRUE(world.Logged("No tour url received") && MenuIsShown());
}

TEST_F(MarloTest, ATourThatWasAskedForAtTheStartComesFirst) {
    Start(server.Address("/pano.xml"));
    EXPECT_TRUE(TourIsShown());
    {
        struct Led : GuidedSession {
            Led() { PlugIn(); }
            SessionStatus Status() const override { return {.joined = true, .following = true, .locked = true}; }
        } led;
        GoBack();
        EXPECT_TRUE(TourIsShown()) << "a guide holds the viewer there";
    }
    GoBack();
    EXPECT_TRUE(MenuIsShown());
}

TEST_F(MarloTest, AServerNamesAnotherMenuAndNoOldCopyIsShownWithoutNeed) {
    Start();
    EXPECT_NE(Menu().Heard().find("/marlo/index.html?nocache=2"), std::string::npos);
    for (bool online : {true, false}) {
        InternetManager::internetAccessible = online;
        auto name = [](std::string_view menu) {
            ServerSettings::ParseSettings(fmt::format(R"({{"Settings": {{"MarloMenuUrl": "{}"}}}})", menu), false);
        };
        Menu().Heard();
        name("https://menu.example/?x=1");
        std::string heard = Menu().Heard();
        EXPECT_TRUE(heard.starts_with("load https://menu.example/?x=1")) << heard;
        EXPECT_EQ(heard.find("&nocache=2") != heard.npos, online) << heard;
        name("https://menu.example/?x=1");
        EXPECT_EQ(Menu().Heard(), "") << "nothing has changed";
        name("");
    }
}

TEST_F(MarloTest, AMenuThatDidNotComeIsFetchedWhenTheInternetIsBack) {
    Start();
    Menu().Arrive();
    Menu().Heard();
    InternetManager::onInternetAvailable();
    EXPECT_EQ(Menu().Heard(), "");
    Menu().onFailed({PageFailure::NotLoaded, {Failure::Kind::Unknown, "gone"}});
    EXPECT_TRUE(world.Logged("[PageFrame]"));
    InternetManager::onInternetAvailable();
    EXPECT_NE(Menu().Heard().find("load "), std::string::npos);
}

TEST_F(MarloTest, PagesKeepClearOfThePhonesCamera) {
    Start();
    ASSERT_TRUE(MenuIsShown());
    DeviceServices::Get().cutoutHeight = 64;
    World::Get().FindByPath("Marlo")->Get<MarloMenu>()->ShowWebMenu();
    world.Step();
    // In portrait, a unit is 16 / 9 pixels.
    EXPECT_EQ(Menu().looks.size, glm::ivec2(405, 684));
    Post(Menu(), "events", "http://localhost/");
    Post(Menu(), "webtours", "http://localhost/tour/");
    world.Step();
    EXPECT_EQ(Newest().looks.size, glm::ivec2(405, 648));
    Display::Resize(1280, 720);
    world.Run(0.1);
    EXPECT_EQ(Newest().looks.size, glm::ivec2(1152, 720));
}

/// Loads each page in the machine's own browser, with a player that behaves like that of an exported tour.
TEST(MarloWebTour, HasOneButtonThatLeadsBack) {
    TestWorld world;
    Folders::SetAssets(TestPaths::assets);
    std::string script = ReadFile(Folders::Assets() / "editions/marlo/web-tour.js").value();
    const std::string player = R"(
        <body><div id=place></div><script>
        setTimeout = (call) => queueMicrotask(call);
        var pano = {values: {}, listeners: {}, addListener(name, call) { this.listeners[name] = call; },
                    getVariableValue(name) { return this.values[name]; },
                    setVariableValue(name, value) {
                        this.values[name] = value;
                        this.listeners['varchanged_' + name]();
                    }};
        function element(id) {
            const made = document.createElement('p');
            made.ggId = id;
            place.append(made);
            return made;
        })";
    const std::string skin =
        "var skin = {divSkin: place}, vr = element('VR Button'), full = element('btn_FullScreen');";
    auto page = WebPage::Open();
    // While an answer is pending, the world's time does not run ahead of the browser's.
    auto pace = Pending<int>::Create();
    bool loaded = false;
    std::vector<std::string> messages;
    page->onLoaded.Add(*page, [&] { loaded = true; });
    page->onMessage.Add(*page, [&](auto& text) { messages.push_back(text); });
    auto run = [&](const std::string& words) {
        auto answer = page->Run(words);
        return world.StepUntil([&] { return answer.Ready(); }, 90) ? answer.Take() : "no answer";
    };
    const std::string press = "document.querySelector('[aria-label=\"Close tour\"]').click()";
    for (auto& [content, leave] : {std::pair{skin + "var back = element('Back button');", std::string("1")},
                                   {skin, press},
                                   {std::string(), press}}) {
        loaded = false;
        page->Load(Address::OfProgram("http://tour.example/"), player + content + "</script>");
        ASSERT_TRUE(world.StepUntil([&] { return loaded; }, 90));
        run(script);
        run(script);
        run(leave + "; pano.setVariableValue('lumo_cmd_exit', true)");
        size_t wanted = leave == press ? 2 : 1;
        EXPECT_TRUE(world.StepUntil([&] { return messages.size() >= wanted; }));
        EXPECT_EQ(messages, std::vector<std::string>(wanted, R"({"kind":"close"})"));
        messages.clear();
        EXPECT_EQ(run("pano.values.lumo_cmd_exit"), "false");
        if (content.empty()) continue;
        EXPECT_EQ(run("vr.style.display + full.style.display"), "nonenone");
        if (wanted == 1) EXPECT_EQ(run("back.style.right + back.style.visibility + back.ggVisible"), "10pxinherittrue");
    }
}

} // namespace
} // namespace lumora
