#include "app/PlayerTest.h"
#include "engine/base/Texts.h"
#include "foundation/ports/GuidedSession.h"
#include "hotspots/HotspotVR.h"
#include "state/skin/SkinVariables.h"
#include "state/tour/NodeObjects.h"
#include "ui/dialogs/ViewMessage.h"
#include "ui/look/Look.h"

namespace lumora {
namespace {

struct NextTourTest : PlayerTest {
    NextTourTest() {
        counting = EventManager::onTourStart.Add([this] { begun++; });
    }
    /// The small tour, whose first place does this by itself, and the other one that.
    std::string ThatDoes(const std::string& script, const std::string& thenThat = {}) {
        auto own = [](const std::string& commands) {
            return "<userdata title='A'><custompropertyvalue variablename='lumo_n_onstart' value='" + commands +
                   "'/></userdata>";
        };
        return Replace(Replace(tourXml, "<panorama id='a'>", "<panorama id='a'>" + own(script)),
                       "<userdata title='The other place'/>", own(thenThat));
    }
    void OnPublicScreen(const std::string& tour) {
        AppSettings& settings = Customization::Get().appSettings;
        settings.menuEnabled = settings.popupMenuEnabled = false;
        settings.autoStart = true;
        preferences.autoStartAddress.SetForThisRun(tour);
        Start({});
    }
    void StartAtHome(const std::string& xml) {
        WriteFile(StorageManager::internalStoragePath + "small/pano.xml", xml);
        if (TourManager::Instance())
            Session().StartTourFromSession(Address::OfTour("small/pano.xml"), TourType::Storage, true);
        else
            Start("small/pano.xml");
        ASSERT_TRUE(Shows("a"));
        begun = 0;
    }
    void ClickCard(std::string_view path) {
        Session().StartTour(Address::OfTour(server.Address(path)), TourType::Online, true);
    }
    static std::string Plate() {
        std::string words;
        for (Label* label : ViewMessage::The().GetObject().GetAllBelow<Label>(false)) words += label->Text();
        return words;
    }

    int begun = 0;
    Subscription counting;
};

TEST_F(NextTourTest, APublicScreenGoesOnRestartingItsTourAfterAnOutage) {
    std::string restarts = ThatDoes("wait(5);restartTour();");
    server.Serve("/pano.xml", {restarts});
    OnPublicScreen(server.Address("/pano.xml"));
    ASSERT_TRUE(world.StepUntil([&] { return begun > 1; }, 30));
    server.Serve("/pano.xml", {.status = 503});
    world.Run(20);
    EXPECT_FALSE(ErrorManager::The().IsShowing()) << "nobody is there to read it";
    int before = begun;
    server.Serve("/pano.xml", {restarts});
    EXPECT_TRUE(world.StepUntil([&] { return begun > before; }, 45));
}

TEST_F(NextTourTest, APublicScreenOpensItsTourWhenThatComesToTheDisk) {
    OnPublicScreen("late/pano.xml");
    world.Run(30);
    WriteFile(StorageManager::internalStoragePath + "late/pano.xml", Replace(tourXml, "face.png", "../small/face.png"));
    EXPECT_TRUE(world.StepUntil([] { return NodeState::tourLoaded; }, 45));
    EXPECT_TRUE(world.Logged("CheckVoid"));
}

TEST_F(NextTourTest, APublicScreenBeginsAnewAlsoWithoutItsPictures) {
    WriteFile(StorageManager::internalStoragePath + "films/pano.xml", Replace(tourXml, "face.png", "missing.png"));
    OnPublicScreen("films/pano.xml");
    ASSERT_TRUE(world.StepUntil([] { return NodeState::tourLoaded; }));
    int before = begun;
    Session().BeginAnew([] { return true; });
    EXPECT_TRUE(world.StepUntil([&] { return begun > before; })) << "the last visitor's answers would stay";
    EXPECT_TRUE(world.Logged("No picture of node a has come"));
}

TEST_F(NextTourTest, TheNextVisitorOfAPublicScreenIsToldOfOnceItHasBegunAnew) {
    server.Serve("/pano.xml", {tourXml});
    OnPublicScreen(server.Address("/pano.xml"));
    ASSERT_TRUE(Shows("a"));
    int visitors = 0;
    Subscription count = EventManager::onNextVisitor.Add([&](bool saidSo) { visitors += saidSo ? 100 : 1; });
    for (int status : {200, 503}) {
        SCOPED_TRACE(status);
        server.Serve("/pano.xml", {.body = tourXml, .status = status});
        Session().OpenPanorama("b");
        ASSERT_TRUE(Shows("b"));
        SkinVariables::CreateForUser("found", "text", "key");
        visitors = 0;
        Session().BeginAnew([] { return false; });
        world.Run(10);
        EXPECT_EQ(visitors, 0) << "who comes back meanwhile goes on";
        Session().BeginAnew([] { return true; });
        ASSERT_TRUE(Shows("a"));
        EXPECT_EQ(visitors, 1);
        EXPECT_FALSE(SkinVariables::HasVariable("found"));
        EXPECT_TRUE(TourState::IsVisited(TourState::currentTourXml, 0));
        EXPECT_FALSE(TourState::IsVisited(TourState::currentTourXml, 1));
    }
}

TEST_F(NextTourTest, WhatATourDoesByItselfDoesNotCallOffWhatItsVisitorWants) {
    server.Serve("/next.xml", {tourXml});
    server.Hang("/slow.xml");
    std::string door =
        fmt::format("<hotspots><hotspot id='door' skinid='ht_url' url='{}'/></hotspots>", server.Address("/slow.xml"));
    auto followLink = [] {
        for (auto* mark : NodeObjects::All<HotspotVR>())
            if (mark->hotspotId == "door") mark->MyClick();
    };
    const std::function<void()> clickCard = [&] { ClickCard("/slow.xml"); };
    for (auto& [tour, click] :
         {std::pair(ThatDoes("wait(3);goto(b);"), clickCard),
          {ThatDoes("wait(3);startTour(" + server.Address("/next.xml") + ");"), clickCard},
          {ThatDoes("wait(3);goto(b);", "restartTour();"), clickCard},
          {Replace(ThatDoes("wait(3);goto(b);"), "</panorama>", door + "</panorama>"), followLink}}) {
        SCOPED_TRACE(tour);
        StartAtHome(tour);
        click();
        world.Run(6);
        EXPECT_EQ(begun, 0);
        EXPECT_NE(Plate().find("loading"), std::string::npos) << "it still comes";
        Session().OpenPanorama(NodeState::currentNodeId == "a" ? "b" : "a");
        world.Run(4);
        EXPECT_EQ(Plate(), "") << "the visitor has walked on";
    }
}

TEST_F(NextTourTest, ATourBehindTheMenuLeavesItsVisitorThere) {
    StartAtHome(ThatDoes("wait(5);exit();restartTour();"));
    auto useMenu = [this](int seconds) {
        for (int i = 0; i < seconds; i++) world.input.MoveMouse({5 + i % 2, 5}), world.Run(1);
    };
    Session().ShowMenu(true);
    useMenu(70);
    EXPECT_TRUE(StateManager::IsMenu() && begun == 0);
    EXPECT_TRUE(Begins([this] { Session().HideMenu(); }, "a")) << "he is back in it";

    Session().ShowMenu(true);
    server.Hang("/slow.xml");
    ClickCard("/slow.xml");
    useMenu(8);
    EXPECT_NE(Plate().find("loading"), std::string::npos) << "he has chosen this one";

    Session().ShowMenu(true);
    world.Run(45);
    EXPECT_TRUE(StateManager::IsMenu());
    EXPECT_TRUE(Begins([] {}, "a")) << "nobody is there";
}

TEST_F(NextTourTest, WhatATourWantsAndComesLateWaitsForWhoeverReadsOrTypes) {
    Customization::Get().appSettings.menuEnabled = false;
    std::string leadsOn = ThatDoes("wait(3);startTour(" + server.Address("/next.xml") + ");");
    std::string text = "<hotspots><hotspot id='text' skinid='' description='Some words'/></hotspots></panorama>";
    auto clickText = [] {
        for (auto* mark : NodeObjects::All<HotspotVR>())
            if (mark->hotspotId == "text") mark->MyClick();
    };
    auto useScreen = [this](int seconds) {
        for (int i = 0; i < seconds; i++) world.input.MoveMouse({5 + i % 2, 5}), world.Run(1);
    };
    auto& field = Look::AddField("Field", Rectangle::Create("Form", Object::Create("Canvas")), 100);
    for (auto& [begins, ends] : {std::pair<std::function<void()>, std::function<void()>>(clickText, clickText),
                                 {[&] { field.Activate(); }, [] { Pointers::Get().Select(nullptr); }}}) {
        server.Serve("/next.xml", {.status = 503});
        StartAtHome(Replace(leadsOn, "</panorama>", text));
        world.Run(9);
        begins();
        server.Serve("/next.xml", {tourXml});
        useScreen(70);
        EXPECT_EQ(begun, 0);
        ends();
        EXPECT_TRUE(world.StepUntil([&] { return begun > 0; }, 5)) << "he looks around";
    }

    StartAtHome(Replace(leadsOn, "</panorama>", text));
    clickText();
    EXPECT_TRUE(world.StepUntil([&] { return begun > 0; }, 5)) << "it comes in time";
}

TEST_F(NextTourTest, TheAuthorOfATourThatDoesNotOpenReadsWhereItsMistakeStands) {
    std::string mistake;
    Subscription listening = EventManager::onAuthorError.Add([&](auto& text) { mistake = text; });
    StartAtHome(tourXml);
    const std::string broken = "<tour>\n<panorama></tour>";
    WriteFile(StorageManager::internalStoragePath + "small/pano.xml", broken);
    server.Serve("/broken.xml", {broken});
    const std::function<void()> ways[] = {[this] { Session().RestartTour(); }, [this] { ClickCard("/broken.xml"); }};
    for (auto& open : ways) {
        mistake.clear();
        open();
        EXPECT_NE(Message().find("stays open"), std::string::npos);
        EXPECT_NE(mistake.find("(line 2"), std::string::npos) << mistake;
        ErrorManager::The().CloseAll();
    }
    EXPECT_EQ(begun, 0);
}

TEST_F(NextTourTest, TheSameCardAgainDoesNotBeginAnew) {
    StartAtHome(tourXml);
    server.Hang("/slow.xml");
    for (int click = 0; click < 4; click++) {
        ClickCard("/slow.xml");
        world.Run(2);
    }
    EXPECT_EQ(std::ranges::count_if(server.Requests(), [](auto& request) { return request.target == "/slow.xml"; }), 1);
}

TEST_F(NextTourTest, WhomAGuideLeadsByThenStaysWithHim) {
    struct Guided : GuidedSession {
        Guided() { PlugIn(); }
        SessionStatus Status() const override { return status; }
        SessionStatus status;
    };
    server.Serve("/late.xml", {.body = tourXml, .delay = 0.3});
    for (auto link : {&SessionStatus::following, &SessionStatus::locked}) {
        StartAtHome(tourXml);
        ClickCard("/late.xml");
        world.Run(2);
        Guided guided;
        guided.status = {.available = true, .joined = true};
        guided.status.*link = true;
        EXPECT_TRUE(world.StepUntil([] { return Plate().empty(); }));
        world.Run(2);
        EXPECT_EQ(begun, 0);
    }
}

TEST_F(NextTourTest, TheEndOfTheNoticeLeavesLaterMessages) {
    StartAtHome(tourXml);
    server.Hang("/slow.xml");
    ClickCard("/slow.xml");
    world.Run(2);
    ViewMessage::ShowMessageAfterLoad("Something else", 20);
    Session().HideMenu();
    world.Run(1);
    EXPECT_EQ(Plate(), "Something else");
}

} // namespace
} // namespace lumora
