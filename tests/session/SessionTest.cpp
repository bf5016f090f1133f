#include "session/SessionWorld.h"

#include "engine/graphics/Image.h"
#include "engine/peers/VoiceChat.h"
#include "engine/sound/SoundMixer.h"
#include "foundation/language/LanguageParameters.h"
#include "foundation/ports/AppInfo.h"
#include "foundation/ports/InteractionRule.h"
#include "foundation/ports/StartupFlags.h"
#include "foundation/storage/Addresses.h"
#include "foundation/storage/NetworkTools.h"
#include "hotspots/HotspotVR.h"
#include "hotspots/opened/ExternalTour.h"
#include "panorama/CubeBuilder.h"
#include "panorama/LoadTourData.h"
#include "scripts/ScriptTarget.h"
#include "session/CameraSync.h"
#include "session/LaserMimic.h"
#include "session/TourPlaces.h"
#include "session/UserLinks.h"
#include "session/WayToOthers.h"
#include "session/mirroring/GuiArrowsControl.h"
#include "session/mirroring/SyncMedia.h"
#include "session/mirroring/SyncStateManager.h"
#include "session/mirroring/WorldSpaceMouse.h"
#include "state/skin/SkinLoadState.h"
#include "state/skin/SkinVariables.h"
#include "state/tour/ComingTours.h"
#include "state/tour/NodeObjects.h"
#include "support/Archives.h"
#include "support/Films.h"
#include "support/OtherDevice.h"
#include "support/TestDisplay.h"
#include "support/WebServer.h"
#include "tour/WayOut.h"
#include "ui/canvases/Fades.h"
#include "ui/dialogs/ViewMessage.h"
#include "ui/look/DrawingOrder.h"
#include "xr/devices/XRManager.h"
#include "xr/pointing/ControllerHandler.h"

namespace lumora {
namespace {

using SessionTest = SessionWorld;

/// The message in the form in which the station sends it.
struct ResetQuiz {
    static auto Fields(auto&) { return std::tie(); }
};

TEST_F(SessionTest, OnlyTheirOwnProjectAndVersionMayJoin) {
    Customization::Get().appSettings.minVersionForConnection = 12;
    struct Case {
        std::string project;
        int version;
        int code;
    };
    for (auto& [project, version, code] :
         {Case{"School", 12, 200}, Case{"School", 11, 426}, Case{"Other", 12, 406}, Case{"Other", 11, 406}}) {
        auto request = Ask("Anna");
        request.authProjectCode = project;
        request.authVersion = version;
        auto visitor = Come(request);
        using Answer = CustomAuthenticator::AuthResponseMessage;
        ASSERT_TRUE(Until([&] { return visitor->Last<Answer>().has_value(); }, {visitor.get()}));
        EXPECT_EQ(visitor->Last<Answer>()->code, code) << project << version;
        ASSERT_TRUE(Until([&] { return code == 200 ? visitor->id > 0 : visitor->lost; }, {visitor.get()}));
        EXPECT_EQ(world.Logged("127.0.0.1 may not join"), code != 200);
    }
}

TEST_F(SessionTest, WhoHasOnlyListenedMayNotJoin) {
    using Answer = CustomAuthenticator::AuthResponseMessage;
    auto anna = Come(Ask("Anna")), listener = Come(Ask("Anna")), late = Come(Ask("Anna"));
    anna->proves = true;
    ASSERT_TRUE(Until([&] { return anna->id > 0; }, {anna.get()}));
    EXPECT_EQ(anna->Last<CustomAuthenticator::StationAnswer>()->proof,
              ProjectCode::Prove(ProjectCode::Purpose::Station, LightVisitor::question));
    EXPECT_EQ(anna->request.authProjectCode.find("School"), std::string::npos);
    // One repeats what she has said, the other one also asks before.
    listener->request = late->request = anna->request;
    late->asks = true;
    for (auto* stranger : {listener.get(), late.get()}) {
        ASSERT_TRUE(Until([&] { return stranger->Last<Answer>().has_value(); }, {stranger, anna.get()}));
        EXPECT_EQ(stranger->Last<Answer>()->code, CustomAuthenticator::WrongProject);
        EXPECT_TRUE(world.Logged("127.0.0.1 may not join"));
    }
}

TEST_F(SessionTest, SpeechGoesToThoseWhoTakePart) {
    auto anna = Join("Anna"), ben = Join("Ben", "S-2");
    auto& voice = *Control().voiceChat;
    auto mayListen = [&](const LightVisitor& visitor) { return voice.mayListen(*User(visitor)->Owner()); };
    ben->Command(ben->id, "CmdJoin", false);
    ASSERT_TRUE(Until([&] { return !*User(*ben)->isJoined; }, {anna.get(), ben.get()}));
    EXPECT_TRUE(mayListen(*anna));
    EXPECT_FALSE(mayListen(*ben));
}

TEST_F(SessionTest, AGuideIsMadeByTheStationAlone) {
    auto anna = Join("Guide Anna"), ben = Join("Ben", "S-2");
    EXPECT_FALSE(*User(*anna)->isGuide) << "a name gives no role";
    uint32_t control = Control().Id();
    anna->Command(control, "CmdSetGuide", LightVisitor::Named{anna->id}, true);
    anna->Command(anna->id, "CmdLockUsers", true);
    anna->Command(ben->id, "CmdMenuActive", std::string("Settings"));
    anna->Command(anna->id, "CmdSetGaze", false);
    ASSERT_TRUE(Until([&] { return !*User(*anna)->usesGaze; }, {anna.get(), ben.get()}));
    EXPECT_FALSE(*User(*anna)->isGuide);
    EXPECT_FALSE(User(*ben)->isLockedBy);
    EXPECT_TRUE(User(*ben)->menuActive->empty()) << "only its owner may";

    Control().ToggleGuideMode(*User(*anna));
    SetFollowMe(Host(), true);
    anna->Command(anna->id, "CmdFollowMe", true);
    anna->Command(anna->id, "CmdLockUsers", true);
    ASSERT_TRUE(Until([&] { return *User(*anna)->isLocking; }, {anna.get(), ben.get()}));
    EXPECT_EQ(User(*ben)->isLockedBy.Get(), User(*anna));
    EXPECT_EQ(User(*ben)->isFollowing.Get(), User(*anna));
    EXPECT_FALSE(User(*anna)->isFollowing) << "or she could go nowhere";
    EXPECT_FALSE(*Host().followMe) << "the station's button tells that nobody follows it";
    auto late = Join("Cem", "S-3");
    EXPECT_EQ(User(*late)->isLockedBy.Get(), User(*anna));

    Control().ToggleGuideMode(*User(*anna));
    EXPECT_FALSE(User(*ben)->isLockedBy) << "nobody stays tied to one who leads no more";
}

TEST_F(SessionTest, WhoLeavesLeavesNobodyTied) {
    auto anna = Join("Anna"), ben = Join("Ben", "S-2");
    Control().ToggleGuideMode(*User(*anna));
    SetFollowMe(*User(*anna), true);
    SetLock(*User(*anna), true);
    EXPECT_TRUE(LiveView::The().ViewUser(User(*anna)));
    EXPECT_EQ(Host().isViewing.Get(), User(*anna));
    anna.reset();
    ASSERT_TRUE(Until([&] { return Control().GetPlayers().size() == 2; }, {ben.get()}));
    world.Run(0.1);
    EXPECT_FALSE(User(*ben)->isLockedBy || User(*ben)->isFollowing || Host().isLockedBy || Host().isViewing);
    EXPECT_TRUE(Host().isViewed);
    SetFollowMe(Host(), true);
    WayToOthers::The().UpdatePlayerPano(Store("one", "One"), "a", "");
    anna = Join("Anna");
    world.Run(0.1);
    EXPECT_EQ(LiveView::The().viewingPlayer.Get(), User(*anna)) << "she is viewed again";
    LiveView::The().StopViewing();
    anna.reset();
    ASSERT_TRUE(Until([&] { return Control().GetPlayers().size() == 2; }, {ben.get()}));
    SetFollowMe(Host(), false);
    anna = Join("Anna");
    world.Run(0.1);
    EXPECT_FALSE(LiveView::The().viewingPlayer) << "the guide had ended that view";

    Control().ToggleGuideMode(*User(*anna));
    SetFollowMe(*User(*anna), true);
    SetLock(*User(*anna), true);
    ASSERT_TRUE(User(*ben)->isLockedBy);
    anna->Command(anna->id, "CmdJoin", false);
    ASSERT_TRUE(Until([&] { return !*User(*anna)->isJoined; }, {anna.get(), ben.get()}));
    EXPECT_FALSE(User(*ben)->isLockedBy || User(*ben)->isFollowing) << "her device is still connected";
}

TEST_F(SessionTest, WhoTakesNoPartIsFreeAndComesAlongOnceBack) {
    auto ben = Join("Ben");
    auto isLed = [&] { return User(*ben)->isFollowing && User(*ben)->isLockedBy; };
    auto take = [&](bool part) {
        ben->Command(ben->id, "CmdJoin", part);
        EXPECT_TRUE(Until([&] { return User(*ben)->isJoined == part; }, {ben.get()}));
        world.Run(0.1);
    };
    Control().ToggleLockControls();
    EXPECT_TRUE(isLed());
    LiveView::The().ViewUser(User(*ben));
    take(false);
    EXPECT_FALSE(User(*ben)->isFollowing || User(*ben)->isLockedBy);
    EXPECT_FALSE(LiveView::The().viewingPlayer);
    for (int i = 0; i < 2; i++) Control().ToggleLockControls();
    EXPECT_FALSE(User(*ben)->isFollowing || User(*ben)->isLockedBy);
    take(true);
    EXPECT_TRUE(isLed());

    Control().ToggleSoundsEveryone();
    Control().ToggleSpeaker();
    Control().LeaveSession();
    EXPECT_EQ(SoundMixer::Get().masterVolume, 1) << "the button for it has gone";
    EXPECT_EQ(SoundMixer::Get().backgroundVolume, 1);
    Host().JoinSession();
    EXPECT_EQ(SoundMixer::Get().backgroundVolume, 0);
}

TEST_F(SessionTest, TheGuidePointsAsTheViewedUserUntilTheSessionEnds) {
    auto anna = Join("Anna");
    std::string before(ControllerHandler::ActiveControllerName());
    LiveView::The().ViewUser(User(*anna)); // Anna wears a headset
    ASSERT_TRUE(Until([] { return XRManager::vrActive; }, {anna.get()}));
    ControllerHandler::The().UpdateInput(); // as for a place's tags
    world.Step();
    EXPECT_EQ(ControllerHandler::ActiveControllerName(), "Player");
    Manager().StopHost();
    EXPECT_EQ(ControllerHandler::ActiveControllerName(), before);
}

TEST_F(SessionTest, AfterWatchingTheGuidePointsAsTheHeadsetIsWornThen) {
    auto anna = Join("Anna");
    Edition().startInVRStandalone = script->hasScreens = true;
    preferences.gazeMode.SetForThisRun(true);
    script->next.head = Pose{};
    for (bool worn : {true, false}) {
        script->next.worn = worn;
        if (!XRManager::vrActive) XRManager::The().StartXR();
        world.Run(0.5);
        EXPECT_EQ(ControllerHandler::ActiveControllerName(), worn ? "Gaze" : "Mouse");
        ASSERT_TRUE(LiveView::The().ViewUser(User(*anna))); // Anna wears a headset, too
        script->next.worn = !worn;
        world.Run(0.5);
        LiveView::The().StopViewing();
        world.Run(0.5);
        EXPECT_EQ(ControllerHandler::ActiveControllerName(), worn ? "Mouse" : "Gaze");
    }
}

TEST_F(SessionTest, WhoStopsLeadingLeavesTheOtherGuidesTheirs) {
    auto anna = Join("Anna"), ben = Join("Ben", "S-2"), cem = Join("Cem", "S-3");
    for (auto* guide : {User(*anna), User(*ben)}) {
        Control().ToggleGuideMode(*guide);
        SetFollowMe(*guide, true);
    }
    Control().ToggleGuideMode(*User(*anna));
    EXPECT_EQ(User(*cem)->isFollowing.Get(), User(*ben));
}

TEST_F(SessionTest, ComesAlongAfterATourThatNeverOpened) {
    WebServer server;
    for (auto* tour : {"/slow/pano.xml", "/missing/pano.xml"}) server.Serve(tour, {.status = 404, .delay = 0.2});
    auto anna = Join("Anna");
    auto go = [&](std::string address) {
        anna->Command(anna->id, "CmdTourNodePanChange", TourNodePan{std::move(address), "a", "", "", ""});
    };
    auto isComing = [&](std::string_view tour) {
        return Until(
            [&] {
                return StateManager::IsLoadingTourXml() && TourState::currentTourXml.find(tour) != std::string::npos;
            },
            {anna.get()});
    };
    Control().ToggleGuideMode(*User(*anna));
    SetLock(*User(*anna), true);
    go(server.Address("/slow/pano.xml"));
    anna->Command(anna->id, "CmdMenuActive", std::string("Featured"));
    ASSERT_TRUE(Until([] { return StateManager::IsMenu(); }, {anna.get()})) << "that calls the tour off";
    anna->Command(anna->id, "CmdMenuActive", std::string());
    EXPECT_TRUE(isComing("/slow/"));

    auto fails = [&] { return Until([&] { return world.Logged("[TourArrival]"); }, {anna.get()}); };
    ASSERT_TRUE(fails()) << "there is none";
    EXPECT_TRUE(User(*anna)->tourNodePan->Node == "a" && Host().tourNodePan->Node.empty()) << "she alone is there";
    SetLock(*User(*anna), false);
    SetLock(*User(*anna), true);
    EXPECT_TRUE(isComing("/slow/") && fails()) << "with the next lock it is tried again";
    for (auto* leader : {(PlayerScript*)nullptr, User(*anna)}) Host().isFollowing = leader;
    EXPECT_TRUE(isComing("/slow/") && fails()) << "and so it is for those who follow";
    go("");
    go(server.Address("/slow/pano.xml"));
    EXPECT_TRUE(isComing("/slow/") && fails()) << "she had lost it, too, and it opens for her again";
    WayToOthers::The().UpdatePlayerPano(Store("one", "One"), "a", "");
    go(server.Address("/missing/pano.xml"));
    ASSERT_TRUE(isComing("/missing/"));
    go("storage://one/pano.xml");
    EXPECT_TRUE(isComing("/one/")) << "the place before, which is no longer open";
}

TEST_F(SessionTest, WhoIsLedLeavesTheMenuWithTheGuideAndHearsWhyItsCardsDoNothing) {
    CubeBuilder::BuildHolders();
    BuildFadeOverlay();
    ViewMessage::Build();
    SplashController::splashFinished = true;
    std::string places;
    for (auto* node : {"a", "b"}) {
        places += fmt::format("<panorama id='{0}'><input tilesize='8'", node);
        for (int side = 0; side < 6; side++) places += fmt::format(" tile{}url='a.png'", side);
        places += "/></panorama>";
    }
    WriteFile(content / "one/a.png", EncodePng(Image(8, 8)));
    WriteFile(content / "one/pano.xml", "<tour>" + places + "</tour>");
    auto stands = [](std::string_view node) {
        return [=] { return NodeState::currentNodeId == node && NodeState::extrasLoaded; };
    };
    auto anna = Join("Anna");
    auto go = [&](const char* node) {
        anna->Command(anna->id, "CmdTourNodePanChange", TourNodePan{"storage://one/pano.xml", node, "", "", ""});
    };
    Control().ToggleGuideMode(*User(*anna));
    Host().isFollowing = User(*anna);
    go("a");
    ASSERT_TRUE(Until(stands("a"), {anna.get()}));

    auto& tours = TourManager::The();
    tours.ShowMenu(true);
    CameraSync::The().Repeat([&] { tours.StartTour(TourState::tour, TourType::Storage, true); });
    EXPECT_FALSE(world.Logged("The guide leads the way")) << "the guide has pressed that card";
    tours.StartTour(TourState::tour, TourType::Storage, true);
    EXPECT_TRUE(world.Logged("The guide leads the way"));
    ASSERT_TRUE(StateManager::IsMenu());

    go("b");
    ASSERT_TRUE(Until([] { return !NodeState::nodeToLoad.empty(); }, {anna.get()}));
    EXPECT_FALSE(StateManager::IsMenu());
    EXPECT_EQ(Host().tourNodePan->Node, "a") << "on the way, nobody is there yet";
    ASSERT_TRUE(Until(stands("b"), {anna.get()}));
    EXPECT_EQ(Host().tourNodePan->Node, "b");
    for (auto* next : {"b", "a"}) {
        auto reads = [] { return ErrorManager::The().IsShowing(); };
        go("missing here");
        ASSERT_TRUE(Until(reads, {anna.get()}) && world.Logged("has no node"));
        go(next);
        EXPECT_TRUE(Until(std::not_fn(reads), {anna.get()})) << next;
    }
    LoadTourData::ResetTour();
}

TEST_F(SessionTest, WhereTheGuidesClickLeadsLaterIsNoSurprise) {
    ViewMessage::Build();
    SplashController::splashFinished = true;
    auto anna = Join("Anna");
    Control().ToggleGuideMode(*User(*anna));
    Host().isFollowing = User(*anna);
    TourState::SetTour(Address::OfTour(Store("one", "One")));
    StateManager::appState = AppState::Tour;
    Store("two", "Two");
    auto& mark = Object::Create("Mark").Add<HotspotVR>();
    mark.hotspotDict.Set("x_mode", "tour"), mark.hotspotDict.Set("x_url", "../two/pano.xml");
    mark.GetObject().Add<ExternalTour>();
    mark.Init();
    auto script = [](const char* commands) { return [=] { VRScript::ExecuteCommands(nullptr, commands); }; };
    const std::array<std::function<void()>, 5> ways{script("goto(b)"), script("wait(0.1); goto(b)"),
                                                    script("startTour(two/pano.xml)"), script("restartTour()"),
                                                    [&] { mark.MyClick(); }};
    auto hearsWhoLeads = [&](const std::function<void()>& click) {
        size_t before = world.LogText().size();
        click();
        for (int i = 0; i < 10; i++) anna->Step(), world.Run(0.1);
        return world.LogText().find("The guide leads the way", before) != std::string::npos;
    };
    for (size_t way = 0; way < ways.size(); way++) {
        EXPECT_FALSE(hearsWhoLeads([&] { CameraSync::The().Repeat(ways[way]); })) << way;
        EXPECT_TRUE(hearsWhoLeads(ways[way])) << way;
    }
}

TEST_F(SessionTest, ClicksOnWhatIsStillLoadingWaitUntilItStandsWhileTheirGuideIsThereAndLeads) {
    std::string pressed;
    auto build = [&](const char* name) {
        Object& object = Object::Create(name);
        object.Add<Rectangle>();
        auto& button = object.Add<VRButton>();
        button.sendToRemote = true;
        button.onClick.Add(object, [&pressed, name] { pressed += name; });
        return Ref(object);
    };
    auto anna = Join("Anna");
    Control().ToggleGuideMode(*User(*anna));
    build("Menu");
    struct Case {
        const char *name, *node;
        bool leads;
        std::string_view pressed;
    };
    for (auto& [name, node, leads, wanted] :
         {Case{"stays", "", true, "MarkMenuMark"}, {"lets go", "", false, ""}, {"goes on", "further", true, ""}}) {
        SCOPED_TRACE(name);
        SetLock(*User(*anna), true);
        NodeState::AskFor("next");
        for (auto* target : {"Mark", "Menu", "Mark"})
            anna->Send(LiveView::LiveClick{anna->id, "", target, "VRButton", "OnClicked", ""});
        anna->Command(anna->id, "CmdTourNodePanChange", TourNodePan{"", node, "", "", ""});
        bool gaze = !User(*anna)->usesGaze;
        anna->Command(anna->id, "CmdSetGaze", gaze);
        ASSERT_TRUE(Until([&] { return User(*anna)->usesGaze == gaze; }, {anna.get()}));
        world.Run(0.5);
        EXPECT_EQ(pressed, "") << "in their order";
        SetLock(*User(*anna), leads);
        Ref<Object> mark = build("Mark");
        NodeState::Open();
        world.Run(3);
        EXPECT_EQ(std::exchange(pressed, {}), wanted);
        mark->Destroy();
        world.Step();
    }
}

TEST_F(SessionTest, WhoIsLedIntoATourThatIsNotHereStaysAndHearsOfItOnce) {
    auto anna = Join("Anna");
    Control().ToggleGuideMode(*User(*anna));
    SetLock(*User(*anna), true);
    for (const char* node : {"a", "b"}) {
        anna->Command(anna->id, "CmdTourNodePanChange", TourNodePan{"storage://hers/pano.xml", node, "", "Hers", ""});
        ASSERT_TRUE(Until([&] { return User(*anna)->tourNodePan->Node == node; }, {anna.get()}));
        world.Run(0.5);
        EXPECT_EQ(ErrorManager::The().IsShowing(), *node == 'a');
        if (*node == 'a') EXPECT_HAS(Message(), "Anna is in \"Hers\"");
    }
    Host().isFollowing = User(*anna);
    for (bool on : {false, true}) SetLock(*User(*anna), on);
    world.Run(0.5);
    EXPECT_FALSE(ErrorManager::The().IsShowing()) << "nor at each lock";
    EXPECT_EQ(TourState::currentTourXml, "");
}

TEST_F(SessionTest, AGuidesTourIsFoundInWhateverFolderItCameHereAndIsNoOtherOfThatName) {
    std::string farm = Store("castle", "Farm"), castle = Store("Tours/castle 2", "Castle"),
                hall = Store("Tours/hall", "Hall"), plant = Store("Tours/plant", "{[APPNAME]}"),
                nameless = Store("Tours/output", ""), tower = Store("Tours/output 2", "Tower"),
                deeper = Store("Tours/museum/vtour", ""),
                outside = "file://" + (content / "../secret/pano.xml").lexically_normal().string();
    for (auto* other : {"floor 3", "../secret"}) Store(other, "Castle");
    create_directory(content / "Tours/castle"); // of a deleted package
    auto find = [&](std::string_view theirs, std::string_view title, std::string own = {}) {
        auto search = WayToOthers::The().StartRoutine(FindOwnTour(std::string(theirs), std::string(title), own));
        EXPECT_TRUE(world.StepUntil([&] { return !search.Running(); }));
        return own;
    };
    struct Case {
        std::string_view theirs, title;
        const std::string& own;
    };
    for (auto& [theirs, title, own] :
         {Case{"storage://castle/pano.xml", "Castle", castle}, Case{"storage://Tours/castle/pano.xml", "Farm", farm},
          Case{"storage://castle/pano.xml", "Renamed", farm}, Case{"storageext://hall/pano.xml", "Hall", hall},
          Case{"storage://plant/pano.xml", "Lumora Guide", plant}, Case{"storage://output/pano.xml", "Tower", tower},
          Case{"storage://output/pano.xml", "storage://output/pano.xml", nameless},
          Case{"storage://output/pano.xml", "output 3", nameless},
          Case{"storage://museum/vtour/pano.xml", "vtour", deeper}})
        EXPECT_EQ(find(theirs, title), own) << theirs;
    for (auto* missing : {"storage://hall/pano.xml", "storage://floor 2/pano.xml", "storage://secret/pano.xml"})
        EXPECT_TRUE(LocalFileMissing(find(missing, "Castle"))) << missing;
    EXPECT_TRUE(LocalFileMissing(find("storage://output/pano.xml", "output hall")));
    for (auto* bad : {"storage://../secret/pano.xml", "storage://Tours/../../secret/pano.xml"})
        EXPECT_TRUE(find(bad, "Castle").empty() && world.Logged("leaves its folder")) << bad;
    EXPECT_EQ(find("storage://Tours/secret/pano.xml", "Castle", outside), outside) << "the user's own tour";
}

TEST_F(SessionTest, WhoOpensATourOfHisOwnReadsOnceWhoLeadsHere) {
    ViewMessage::Build();
    SplashController::splashFinished = true;
    auto station = Join("Guide");
    User(*station)->isHost = true;
    Host().isHost = false;
    auto opens = [] {
        TourState::SetTour(Address::OfTour("file:///own/pano.xml"));
        NodeState::ShowTiles();
    };
    enum Led { Free, Followed, Locked };
    struct Case {
        bool hasTour;
        Led led;
        bool reads;
    };
    size_t read = 0;
    auto readsNow = [&] {
        world.Run(0.1);
        size_t before = std::exchange(read, world.LogText().size());
        return world.LogText().find("leads a visit in this network", before) != std::string::npos;
    };
    int number = 0;
    for (auto& [hasTour, led, reads] : {Case{true, Free, true}, Case{false, Free, true}, Case{true, Followed, true},
                                        Case{false, Followed, false}, Case{true, Locked, false}}) {
        SCOPED_TRACE(number);
        TourState::Reset();
        NodeState::Reset();
        User(*station)->playerDetails = PlayerDetails{.playerName = "Guide", .deviceSerial = std::to_string(number++)};
        if (hasTour) opens();
        Host().isFollowing = led == Followed ? User(*station) : nullptr;
        Host().isLockedBy = led == Locked ? User(*station) : nullptr;
        PlayerScript::onUserStarted(Host());
        world.Run(6);
        if (!hasTour) opens();
        EXPECT_EQ(readsNow(), reads);
        PlayerScript::onUserStarted(Host());
        EXPECT_FALSE(readsNow()) << "he knows it";
    }
}

TEST_F(SessionTest, WhoIsLedIntoATourWhosePackageIsBeingInstalledComesAlongThen) {
    Customization::Get().appSettings.menuEnabled = false;
    StateManager::appState = AppState::Tour;
    auto anna = Join("Anna");
    Control().ToggleGuideMode(*User(*anna));
    SetLock(*User(*anna), true);
    for (std::string theirs : {"Tours/hers", "his"}) {
        std::string name = Path(theirs).filename().string(), own = "/Tours/" + name + "/pano.xml";
        WriteFile(content / "Packages" / (name + ".zip"), ZipOf({{name + "/pano.xml", TourText(name)}}));
        TourPackageManager::The().LookForPackages();
        ComingTours::folders = {content / "Tours"};
        anna->Command(anna->id, "CmdTourNodePanChange",
                      TourNodePan{"storage://" + theirs + "/pano.xml", "a", "", name, ""});
        anna->Command(anna->id, "CmdMenuActive", "Menu behind " + theirs); // there is none here
        EXPECT_TRUE(Until([&] { return TourState::currentTourXml.ends_with(own); }, {anna.get()})) << theirs;
        EXPECT_FALSE(ErrorManager::The().IsShowing());
        TourManager::The().CallOffLoading();
    }
}

TEST_F(SessionTest, AViewEndsWhenItsTourDoesNotOpen) {
    auto anna = Join("Anna");
    auto watched = [] { return LiveView::The().viewingPlayer.Get(); };
    for (const char* address : {"storage://hers/pano.xml", "http://127.0.0.1:1/pano.xml"}) {
        anna->Command(anna->id, "CmdTourNodePanChange", TourNodePan{address, "a", "", "Hers", ""});
        ASSERT_TRUE(Until([&] { return User(*anna)->tourNodePan->TourXml == address; }, {anna.get()}));
        LiveView::The().ViewUser(User(*anna));
        EXPECT_EQ(StateManager::IsLoadingTourXml(), IsWebAddress(address)) << "the guide keeps the own place";
        EXPECT_TRUE(Until([&] { return !watched(); }, {anna.get()})) << address;
        EXPECT_EQ(world.Logged("[TourArrival]"), IsWebAddress(address));
        std::string told = Message();
        EXPECT_HAS(IsWebAddress(address) ? Message() : told, "Anna is in \"Hers\"");
    }
}

/// A tour with the places "a" and "b".
Path WriteTwoPlaces(const Path& folder, std::string_view title = "") {
    std::string tiles;
    for (int side = 0; side < 6; side++) tiles += fmt::format(" tile{}url='a.png'", side);
    std::string places;
    for (char id : {'a', 'b'}) places += fmt::format("<panorama id='{}'><input tilesize='8'{}/></panorama>", id, tiles);
    WriteFile(folder / "pano.xml", fmt::format("<tour title='{}'>{}</tour>", title, places));
    WriteFile(folder / "a.png", EncodePng(Image(8, 8)));
    return folder / "pano.xml";
}

TEST_F(SessionTest, WhoHasTheGuidesTourFromAnotherFolderComesAlong) {
    CubeBuilder::BuildHolders();
    BuildFadeOverlay();
    auto anna = Join("Anna");
    auto stands = [](std::string_view node) {
        return [=] { return NodeState::currentNodeId == node && NodeState::extrasLoaded; };
    };
    Control().ToggleGuideMode(*User(*anna));
    std::string tour = "file://" + WriteTwoPlaces(world.folder / "stick/hers").string();
    TourManager::The().StartTour(Address::OfTour(tour), TourType::Storage, true);
    ASSERT_TRUE(Until(stands("a"), {anna.get()}));
    Host().isFollowing = User(*anna);
    anna->Command(anna->id, "CmdTourNodePanChange", TourNodePan{"storage://hers/pano.xml", "b", "", "Hers", ""});
    EXPECT_TRUE(Until(stands("b"), {anna.get()}));
    EXPECT_FALSE(ErrorManager::The().IsShowing());
    LoadTourData::ResetTour();
}

TEST_F(SessionTest, WhoIsLedCallsATourAsTheGuideDoesAndTheStationDoesSoOnlyMeanwhile) {
    CubeBuilder::BuildHolders();
    BuildFadeOverlay();
    SplashController::splashFinished = true;
    WriteTwoPlaces(content / "Tours/hall");
    auto anna = Join("Anna");
    auto go = [&](const char* node) {
        anna->Command(anna->id, "CmdTourNodePanChange", TourNodePan{"storage://hall/pano.xml", node, "", "", ""});
        return Until([&] { return NodeState::currentNodeId == node && NodeState::extrasLoaded; }, {anna.get()});
    };
    Control().ToggleGuideMode(*User(*anna));
    SetLock(*User(*anna), true);
    ASSERT_TRUE(go("a") && go("b"));
    EXPECT_TRUE(Host().tourNodePan->IsSamePlace(*User(*anna)->tourNodePan));

    // Visitors with an older version look for exactly what the station says.
    SetLock(*User(*anna), false);
    TourManager::The().OpenPanorama("a");
    ASSERT_TRUE(Until([] { return NodeState::currentNodeId == "a" && NodeState::extrasLoaded; }, {anna.get()}));
    EXPECT_EQ(Host().tourNodePan->TourXml, "storage://Tours/hall/pano.xml");
    LiveView::The().ViewUser(User(*anna));
    auto seesHers = [&] { return WayToOthers::The().OwnPlace().IsSamePlace(*User(*anna)->tourNodePan); };
    ASSERT_TRUE(Until(seesHers, {anna.get()}));
    LiveView::The().StopViewing();
    ASSERT_TRUE(Until([] { return !LiveView::The().IsAway(); }, {anna.get()}));
    EXPECT_EQ(Host().tourNodePan->TourXml, "storage://Tours/hall/pano.xml");
    LoadTourData::ResetTour();
}

TEST_F(SessionTest, WhoLooksFromOneVisitorToTheNextSeesEachTourOfThatNameAndComesBack) {
    CubeBuilder::BuildHolders();
    BuildFadeOverlay();
    SplashController::splashFinished = true;
    std::string castle = "file://" + WriteTwoPlaces(content / "castle", "Castle").string(),
                farm = "file://" + WriteTwoPlaces(content / "Tours/castle", "Farm").string(),
                own = "file://" + WriteTwoPlaces(content / "own").string();
    auto anna = Join("Anna"), ben = Join("Ben", "S-2");
    auto opens = [&](const std::string& tour) {
        auto stands = [&] { return TourState::currentTourXml == tour && NodeState::extrasLoaded; };
        return Until(stands, {anna.get(), ben.get()});
    };
    TourManager::The().StartTour(Address::OfTour(own), TourType::Storage, true);
    ASSERT_TRUE(opens(own));
    for (auto& [visitor, title] : {std::pair(anna.get(), "Castle"), std::pair(ben.get(), "Farm")})
        visitor->Command(visitor->id, "CmdTourNodePanChange",
                         TourNodePan{"storage://castle/pano.xml", "a", "", title, ""});
    ASSERT_TRUE(Until([&] { return !User(*ben)->tourNodePan->Node.empty(); }, {anna.get(), ben.get()}));
    LiveView::The().ViewUser(User(*anna));
    ASSERT_TRUE(opens(castle));
    LiveView::The().ViewUser(User(*ben));
    EXPECT_TRUE(opens(farm));

    LiveView::The().ViewUser(User(*anna)); // her tour is looked for
    LiveView::The().StopViewing();
    ASSERT_TRUE(Until([] { return !LiveView::The().IsAway(); }, {anna.get(), ben.get()}));
    EXPECT_EQ(TourState::currentTourXml, own);
    LoadTourData::ResetTour();
}

TEST_F(SessionTest, AClickFromBeforeAGuideLedOpensNoOtherTour) {
    CubeBuilder::BuildHolders();
    BuildFadeOverlay();
    SplashController::splashFinished = true;
    auto anna = Join("Anna");
    Control().ToggleGuideMode(*User(*anna));
    Host().isHost = false;
    auto& tours = TourManager::The();
    const std::string own = "file://" + WriteTwoPlaces(content / "own").string();
    WebServer server;
    server.Serve("/pano.xml", {.body = *ReadFile(WriteTwoPlaces(content / "other")), .delay = 0.2});
    server.Serve("/a.png", {.body = EncodePng(Image(8, 8))});
    auto follow = [&] { SetFollowMe(*User(*anna), true); };
    auto lock = [&] { SetLock(*User(*anna), true); };
    auto lockStation = [&] { Host().isHost = true, lock(); }; // whose controls stay free
    const std::pair<std::function<void()>, bool> cases[]{
        {[] {}, true}, {follow, false}, {lock, false}, {lockStation, true}};
    for (auto& [lead, opens] : cases) {
        tours.StartTourFromSession(Address::OfTour(own), TourType::Storage, true);
        ASSERT_TRUE(Until([] { return NodeState::extrasLoaded; }, {anna.get()}));
        size_t asked = server.Requests().size();
        tours.OpenLinkedTour(Address::OfTour(server.Address("/pano.xml")), {}, {});
        ASSERT_TRUE(Until([&] { return server.Requests().size() > asked; }, {anna.get()}));
        lead();
        (void)world.StepUntil([&] { return TourState::currentTourXml != own; }, 3);
        EXPECT_EQ(TourState::currentTourXml != own, opens);
        SetLock(*User(*anna), false);
        SetFollowMe(*User(*anna), false);
    }
    LoadTourData::ResetTour();
}

TEST_F(SessionTest, PlacesThatAreOnlyWatchedAreNotVisited) {
    CubeBuilder::BuildHolders();
    Path tour = WriteTwoPlaces(content / "walk");
    auto anna = Join("Anna");
    auto isAt = [&](std::string_view node) {
        return Until([&] { return NodeState::currentNodeId == node && NodeState::nodeToLoad.empty(); }, {anna.get()});
    };
    anna->Command(anna->id, "CmdTourNodePanChange", TourNodePan{"storage://walk/pano.xml", "b", "", "", ""});
    TourManager::The().StartTourFromSession(Address::OfTour(tour.string()), TourType::Storage, true);
    ASSERT_TRUE(isAt("a") && Until([&] { return !User(*anna)->tourNodePan->Node.empty(); }, {anna.get()}));
    auto visited = TourState::visitedDict;
    LiveView::The().ViewUser(User(*anna));
    ASSERT_TRUE(isAt("b"));
    LiveView::The().StopViewing();
    ASSERT_TRUE(isAt("a") && Until([] { return !LiveView::The().IsAway(); }, {anna.get()}));
    EXPECT_EQ(TourState::visitedDict, visited);
    EXPECT_EQ(SkinLoadState::nodesVisited, std::set<std::string>{"a"});
}

TEST_F(SessionTest, TheGuideSeesAsCloseAsAWatchedVisitorAndThenAsBefore) {
    CubeBuilder::BuildHolders();
    Path tour = WriteTwoPlaces(content / "walk");
    auto anna = Join("Anna");
    anna->Command(anna->id, "CmdSetVRActive", false);
    anna->Command(anna->id, "CmdTourNodePanChange", TourNodePan{"storage://walk/pano.xml", "a", "", "", ""});
    TourManager::The().StartTourFromSession(Address::OfTour(tour.string()), TourType::Storage, true);
    ASSERT_TRUE(
        Until([&] { return NodeState::extrasLoaded && !User(*anna)->tourNodePan->Node.empty(); }, {anna.get()}));
    const CameraRig& rig = XRManager::The().rig;
    auto sees = [&](float heading, float angle) {
        return Until(
            [&] {
                return std::abs(EulerAngles(rig.head->Rotation()).y - heading) < 0.1f &&
                       std::abs(rig.centre->fieldOfView - angle) < 0.1f;
            },
            {anna.get()});
    };
    rig.SetFieldOfView(50);
    anna->Turn(10);
    ASSERT_TRUE(LiveView::The().ViewUser(User(*anna)));
    EXPECT_TRUE(sees(10, 50)) << "her version doesn't tell how close she looks";
    anna->Turn(20, 30);
    EXPECT_TRUE(sees(20, 30));
    LiveView::The().StopViewing();
    EXPECT_TRUE(sees(0, 50));
}

TEST_F(SessionTest, WatchingIsNoLeading) {
    CubeBuilder::BuildHolders();
    Path own = WriteTwoPlaces(world.folder / "elsewhere/own");
    WriteTwoPlaces(content / "bens");
    auto anna = Join("Anna"), ben = Join("Ben", "S-2"), cem = Join("Cem", "S-3"), otherBen = Join("Ben", "S-4");
    std::vector<LightVisitor*> all{anna.get(), ben.get(), cem.get(), otherBen.get()};
    auto isIn = [&](std::string_view tour) {
        return Until(
            [&] {
                return StateManager::IsTour() && TourState::tour.Text().find(tour) != std::string::npos &&
                       NodeState::currentNodeId == "a" && NodeState::nodeToLoad.empty();
            },
            all);
    };
    anna->Command(anna->id, "CmdTourNodePanChange", TourNodePan{"storage://hers/pano.xml", "a", "", "Hers", ""});
    anna->Command(anna->id, "CmdMenuActive", std::string("Storage"));
    ben->Command(ben->id, "CmdTourNodePanChange", TourNodePan{"storage://bens/pano.xml", "a", "", "", ""});
    cem->Command(cem->id, "CmdJoin", false);
    ASSERT_TRUE(Until([&] { return !User(*cem)->isJoined; }, all));
    TourManager::The().StartTourFromSession(Address::OfTour(own.string()), TourType::Storage, true);
    ASSERT_TRUE(isIn("own"));
    Control().ToggleFollowMe();
    TourNodePan place = *Host().tourNodePan;
    auto staysForOthers = [&] { return *Host().tourNodePan == place && Host().menuActive->empty(); };

    LiveView& view = LiveView::The();
    EXPECT_FALSE(view.ViewUser(User(*cem))) << "who has left is not watched";
    ASSERT_TRUE(view.ViewUser(User(*anna)));
    EXPECT_TRUE(Until([] { return StateManager::IsMenu() && TourLists::currentMenu == "Storage"; }, all));
    EXPECT_FALSE(ErrorManager::The().IsShowing()) << "the tour behind her menu does not matter";
    ASSERT_TRUE(view.ViewUser(User(*ben)));
    EXPECT_TRUE(isIn("bens") && staysForOthers());
    Manager().Disconnect(*User(*ben)->Owner());
    ASSERT_TRUE(Until([&] { return !view.viewingPlayer; }, all));
    EXPECT_TRUE(isIn("own") && staysForOthers()) << "a tour that the others don't even have";
    EXPECT_TRUE(Until([&] { return !view.IsAway(); }, all));
    world.Run(0.2);
    EXPECT_FALSE(view.viewingPlayer) << "the other Ben is not the one who was watched";
    EXPECT_TRUE(staysForOthers());
}

TEST_F(SessionTest, AWatchedViewShufflesAsWhoeverLeadsItsUserDoes) {
    auto anna = Join("Anna"), ben = Join("Ben", "S-2");
    Control().ToggleGuideMode(*User(*anna));
    for (LightVisitor* watched : {ben.get(), anna.get()}) {
        SetLock(Host(), false);
        ASSERT_TRUE(LiveView::The().ViewUser(User(*watched)));
        EXPECT_EQ(Control().Status().randomSeedBase, *User(*watched)->randomSeedBase);
        for (PlayerScript* leader : {&Host(), User(*anna)}) {
            SetLock(*leader, true);
            EXPECT_EQ(Control().Status().randomSeedBase, *leader->randomSeedBase);
        }
    }
}

TEST_F(SessionTest, AWatchedViewAnswersOnlyItsOwnUserAndEscapeLeavesIt) {
    auto anna = Join("Anna");
    Object &answer = Object::Create("Answer"), &tools = *World::Get().Find("SessionTools")->FindBelow("Guide");
    auto answers = [](Object& object) {
        return Pointers::Get().filter({.pointer = PointerId::Mouse, .hit = {.object = object}});
    };
    SplashController::splashFinished = true;
    EXPECT_TRUE(answers(answer));
    ASSERT_TRUE(LiveView::The().ViewUser(User(*anna)));
    EXPECT_FALSE(answers(answer)) << "it would no longer be what she sees";
    EXPECT_TRUE(answers(tools));
    WayOut::ExitIsolatedOrToggleMenu();
    EXPECT_FALSE(LiveView::The().viewingPlayer);
    EXPECT_TRUE(answers(answer));
}

TEST_F(SessionTest, AfterWatchingWhatTheGuideHadOpenForAllIsOpenAgain) {
    auto anna = Join("Anna");
    Object& object = Object::Create("Mark");
    NodeObjects::Place(object);
    auto& mark = object.Add<HotspotVR>();
    mark.hotspotDict.Set("description", "Some words");
    mark.Init();
    mark.MyClick();
    std::string open = mark.GetState();
    ASSERT_TRUE(LiveView::The().ViewUser(User(*anna)));
    SyncStateManager::The().Clear();
    EXPECT_NE(mark.GetState(), open);
    LiveView::The().StopViewing();
    EXPECT_TRUE(Until([] { return !LiveView::The().IsAway(); }, {anna.get()}));
    EXPECT_EQ(mark.GetState(), open) << "only the guide can close it for locked visitors";
}

TEST_F(SessionTest, WhomAGuideHoldsClosesWhatHasOpenedHereAlone) {
    auto anna = Join("Anna");
    Control().ToggleGuideMode(*User(*anna));
    Host().isHost = false;
    SetLock(*User(*anna), true);
    ASSERT_TRUE(ControllerHandler::The().ControllersLocked());
    SplashController::splashFinished = true;
    StateManager::appState = AppState::Tour;
    Object& object = Object::Create("Mark");
    NodeObjects::Place(object);
    auto& mark = object.Add<HotspotVR>();
    mark.hotspotDict.Set("description", "Some words");
    mark.Init();
    for (bool byGuide : {false, true}) {
        auto click = [&] { mark.MyClick(); };
        byGuide ? CameraSync::The().Repeat(click) : click();
        world.Run(0.5);
        ASSERT_TRUE(mark.IsOpen());
        Object& cross = *object.FindBelow("Close");
        EXPECT_EQ(Pointers::Get().filter({.pointer = PointerId::Mouse, .hit = {.object = cross}}), !byGuide);
        WayOut::ExitIsolatedOrToggleMenu();
        EXPECT_EQ(mark.IsOpen(), byGuide) << "nobody else could close it";
        world.Run(0.5);
    }
}

TEST_F(SessionTest, BelowTheGuidesMenuNothingIsPutAwayUnseen) {
    struct Asking : Quiz {
        explicit Asking(const Object& question) : question(question) { PlugIn(); }
        bool IsQuestionOpen() const override { return !closed; }
        const Object* AskingObject() const override { return closed ? nullptr : &question; }
        bool IsQuestionElement(const Object& element) const override { return &element == &question; }
        bool CloseQuestion() override { return closed = true; }
        const Object& question;
        bool closed = false;
    } quiz(Object::Create("Question"));
    auto anna = Join("Anna");
    Control().ToggleGuideMode(*User(*anna));
    Host().isHost = false;
    SetLock(*User(*anna), true);
    SplashController::splashFinished = true;
    StateManager::appState = AppState::Tour;
    CameraSync::The().Repeat([] { TourManager::The().ShowTourDialog(); });
    ASSERT_TRUE(TourManager::IsTourDialogOpen());
    WayOut::ExitIsolatedOrToggleMenu();
    EXPECT_FALSE(quiz.closed);
    CameraSync::The().Repeat([] { TourManager::The().HideTourDialog(); });
    WayOut::ExitIsolatedOrToggleMenu();
    EXPECT_TRUE(quiz.closed);
}

TEST_F(SessionTest, WhoIsLedKeepsTheOwnSettingsClosed) {
    auto anna = Join("Anna");
    Control().ToggleGuideMode(*User(*anna));
    TourManager::The().ShowMenu(true);
    auto goTo = [&](const char* page) { anna->Command(anna->id, "CmdMenuActive", std::string(page)); };
    auto isAt = [&](const char* page) { return Until([&] { return *User(*anna)->menuActive == page; }, {anna.get()}); };
    Host().isFollowing = User(*anna);
    goTo("Storage");
    ASSERT_TRUE(isAt("Storage"));
    goTo("Settings");
    ASSERT_TRUE(isAt("Settings"));
    EXPECT_EQ(TourLists::currentMenu, "Storage");
    ASSERT_TRUE(LiveView::The().ViewUser(User(*anna)));
    EXPECT_EQ(TourLists::currentMenu, "Settings") << "as she sees it";
}

TEST_F(SessionTest, AnEditionWithItsOwnMenuGoesWithThoseInTheUsualOne) {
    World::Get().Find("MainMenu")->Destroy();
    world.Step();
    auto anna = Join("Anna");
    Control().ToggleGuideMode(*User(*anna));
    SetLock(*User(*anna), true);
    anna->Command(anna->id, "CmdMenuActive", std::string("Favorites"));
    EXPECT_TRUE(Until([] { return StateManager::IsMenu(); }, {anna.get()}));
    EXPECT_TRUE(LiveView::The().ViewUser(User(*anna)));
}

TEST_F(SessionTest, WhoIsInAnEditionsOwnMenuIsSeenThereAndBackInItAfterWatching) {
    World::Get().Find("MainMenu")->Destroy();
    TourLists::currentMenu.clear();
    Customization::Get().appSettings.useCustomMenu = true;
    auto anna = Join("Anna");
    auto inMenu = [&] { return !Host().menuActive->empty(); };
    TourManager::The().ShowMenu(true);
    ASSERT_TRUE(Until(inMenu, {anna.get()}));
    ASSERT_TRUE(LiveView::The().ViewUser(User(*anna)));
    LiveView::The().StopViewing();
    EXPECT_TRUE(Until([] { return !LiveView::The().IsAway(); }, {anna.get()}));
    EXPECT_TRUE(StateManager::IsMenu() && inMenu());
}

TEST_F(SessionTest, ATourHearsWhenItsViewerIsFree) {
    auto anna = Join("Anna");
    Control().ToggleGuideMode(*User(*anna));
    SetLock(*User(*anna), true);
    SkinVariables::Reset();
    EventManager::onTourConfigLoaded("", "");
    EXPECT_TRUE(SkinVariables::GetBool("lumo_is_controlled"));
    EXPECT_TRUE(SkinVariables::GetBool("lumo_is_connected"));
    SkinLoadState::SetParsed(true);
    Manager().StopHost();
    EXPECT_FALSE(SkinVariables::GetBool("lumo_is_controlled"));
    EXPECT_FALSE(SkinVariables::GetBool("lumo_is_connected"));
    SkinLoadState::ResetSkin();
}

TEST_F(SessionTest, EachSessionHearsOfThePoints) {
    SkinVariables::SetVariableValue("score", VariableOperation::Set, "5");
    for (int session = 0; session < 2; session++) {
        Manager().StopHost();
        EXPECT_TRUE(Manager().StartHost(0));
        world.Run(0.1);
        EXPECT_EQ(*Host().score, 5) << session;
    }
    SkinVariables::Reset();
}

TEST_F(SessionTest, AVisitorWhoLocksLeavesTheStationItsOwnControls) {
    auto anna = Join("Anna");
    Object& button = Object::Create("Button");
    Control().ToggleGuideMode(*User(*anna));
    SetLock(*User(*anna), true);
    ASSERT_TRUE(Host().isLockedBy);
    EXPECT_FALSE(Control().Status().leaderAsks);
    User(*anna)->hasQuestion = true;
    EXPECT_TRUE(Control().Status().leaderAsks);
    EXPECT_TRUE(IsInteractionAllowed(button));
    EXPECT_FALSE(ControllerHandler::The().ControllersLocked());
    StateManager::appState = AppState::Tour;
    SplashController::splashFinished = true;
    WayOut::ExitIsolatedOrToggleMenu();
    EXPECT_FALSE(world.Logged("Not allowed to exit while locked"));
    Control().ToggleLockControls();
    EXPECT_TRUE(*Host().isLocking && User(*anna)->isLockedBy) << "the guide takes over";
}

TEST_F(SessionTest, AVoiceBelongsToOneUser) {
    auto anna = Join("Anna"), ben = Join("Ben", "S-2");
    auto both = {anna.get(), ben.get()};
    anna->Command(anna->id, "CmdSetVoiceId", std::string("Voice 1"));
    ASSERT_TRUE(Until([&] { return *User(*anna)->voiceId == "Voice 1"; }, both));
    ben->Command(ben->id, "CmdSetVoiceId", std::string("Voice 1"));
    ben->Command(ben->id, "CmdSetGaze", false);
    ASSERT_TRUE(Until([&] { return !*User(*ben)->usesGaze; }, both));
    EXPECT_EQ(*User(*ben)->voiceId, "");
}

TEST_F(SessionTest, ClicksGoToThoseWhoRepeatThem) {
    Object& button = Object::Create("Button");
    button.Add<Rectangle>();
    int clicks = 0, ownClicks = 0;
    auto& pressed = button.Add<VRButton>();
    pressed.sendToRemote = true;
    pressed.onClick.Add(button, [&] { clicks++; });
    Object& own = Object::Create("GuidesButton");
    own.Add<Rectangle>();
    own.Add<VRButton>().onClick.Add(own, [&] { ownClicks++; });
    auto anna = Join("Anna"), ben = Join("Ben", "S-2");
    auto all = {anna.get(), ben.get()};
    LiveView::LiveClick click{anna->id, "VRButton", "Button", "VRButton", "OnClicked", ""};
    anna->Send(click);
    anna->Command(anna->id, "CmdSetGaze", false);
    ASSERT_TRUE(Until([&] { return !User(*anna)->usesGaze; }, all));
    EXPECT_EQ(clicks, 0) << "nobody watches her";

    LiveView::The().ViewUser(User(*anna));
    Control().ToggleLockControls(); // if the station sent the click back, everybody would get it
    anna->Send(click);
    ASSERT_TRUE(Until([&] { return clicks == 1; }, all));
    click.fromPlayerId = ben->id;
    anna->Send(click);
    anna->Send(LiveView::LiveClick{anna->id, "", "GuidesButton", "VRButton", "OnClicked", ""});
    click = {anna->id, "", "Button", "VRButton", "SetEnabled", ""};
    anna->Send(click);
    ASSERT_TRUE(Until([&] { return world.Logged("may not be called by name"); }, all));
    EXPECT_EQ(clicks, 1) << "she is not Ben";
    EXPECT_EQ(ownClicks, 0) << "who is watched can't press the guide's own buttons";
    EXPECT_FALSE(ben->Last<LiveView::LiveClick>()) << "what the station repeats is not sent on";

    // Actions that every device performs by itself, also after a wait.
    SkinVariables::CreateVariable("pressed", "number", "0");
    SkinVariables::OnWritten("pressed", [&](std::string_view) {
        clicks++;
        GuidedSession::Get().SendClick("", button, "VRButton", "OnClicked");
    });
    {
        GuidedSession::Unsent click;
        VRScript::ExecuteCommands(nullptr, "wait(0.05); setVariable(pressed, =, 1)");
    }
    EXPECT_TRUE(Until([&] { return clicks == 2; }, all));
    SkinVariables::OnWritten("pressed", {});
    anna->Command(anna->id, "CmdSetGaze", true);
    ASSERT_TRUE(Until([&] { return *User(*anna)->usesGaze; }, all));
    EXPECT_FALSE(ben->Last<LiveView::LiveClick>());

    LiveView::The().StopViewing();
    ASSERT_TRUE(Until([] { return !LiveView::The().IsAway(); }, all));
    GuidedSession::Get().SendClick("VRButton", button, "VRButton", "OnClicked");
    ASSERT_TRUE(Until([&] { return ben->Last<LiveView::LiveClick>().has_value(); }, all));
}

TEST_F(SessionTest, WhoGoesOnAloneOrIsElsewhereSeesNobodyPoint) {
    auto anna = Join("Anna");
    auto goTo = [&](const std::string& page) { anna->Command(anna->id, "CmdMenuActive", page); };
    goTo(*Host().menuActive);
    Control().CmdSetLaser(User(*anna), true);
    auto laser = [&] { return User(*anna)->playerLaserMimic->Child("LaserPointer")->Active(); };
    EXPECT_TRUE(Until(laser, {anna.get()}));
    Host().LeaveSession();
    EXPECT_TRUE(Until([&] { return !laser(); }, {anna.get()}));
    Host().JoinSession();
    EXPECT_TRUE(Until(laser, {anna.get()}));
    goTo("Elsewhere");
    EXPECT_TRUE(Until([&] { return !laser(); }, {anna.get()}));
}

TEST_F(SessionTest, TheOthersSeeWhereAMousePoints) {
    Host().isHost = false;
    world.input.MoveMouse({900, 500});
    world.Run(0.1);
    const Object &laser = *Host().playerLaserMimic, &end = *Host().playerReticleMimic;
    glm::vec3 seen = Camera::Main()->WorldToScreen(end.Position());
    EXPECT_LT(glm::distance(glm::vec2(seen), glm::vec2(900, 500)), 2);
    EXPECT_GT(glm::dot(laser.Forward(), glm::normalize(end.Position() - laser.Position())), 0.999f);
}

/// The guide shows where the mouse points while something is open in the tour.
struct SharedPointerTest : TestDisplay, SessionWorld {
    SharedPointerTest() {
        StateManager::appState = AppState::Tour;
        NodeObjects::Place(mark);
        opened.SetPosition(ahead);
        opened.SetRotation(eyes.Rotation());
        Look::AddPlate(*opened.Get<Rectangle>(), 0, Look::ink).pointerTarget = true;
        DrawingOrder::BringToFront(*opened.Get<Canvas>());
        Control().ToggleLaser(Host());
    }
    const Object& eyes = Camera::Main()->GetObject();
    const glm::vec3 ahead = eyes.Position() + 3.0f * eyes.Forward();
    Object& mark = Object::Create("Mark");
    Object& opened = Canvas::CreateInWorld("Opened", glm::vec2(300), 0.005f, &mark).GetObject();
};

TEST_F(SharedPointerTest, StandsBeforeWhatIsOpenInTheTourAndLeavesWhatLiesElsewhereOnOtherScreens) {
    auto& mouse = WorldSpaceMouse::The();
    world.input.MoveMouse({640, 360});
    world.Run(2);
    EXPECT_TRUE(mouse.mouseActive && mouse.mouseVisible);

    Object &hand = Object::Create("Hand"), &end = Object::Create("End");
    end.SetPosition(ahead);
    Object& laser = LaserMimic::Build(hand, end).GetObject();
    for (Object* pointer : {mouse.GetObject().Child("MouseIcon"), &laser}) {
        auto middle = [&] {
            world.Run(0.1);
            Image seen = Display::Capture();
            std::set<uint32_t> colours;
            for (int x = 600; x < 680; x++)
                for (int y = 320; y < 400; y++) colours.insert(*reinterpret_cast<const uint32_t*>(seen.Pixel(x, y)));
            return colours.size();
        };
        EXPECT_EQ(middle(), 1);
        pointer->SetActive(true);
        EXPECT_GT(middle(), 1) << pointer->Name();
        pointer->SetActive(false);
    }

    world.input.MoveMouse(pointers.MiddleOf(At("SessionTools/RemoteCanvas/Tools/Guide/Pointer")).value());
    world.Run(0.1);
    EXPECT_FALSE(mouse.mouseVisible);
}

TEST_F(SharedPointerTest, EndsOnTheSamePartOfWhatHasOpenedElsewhereOnOtherScreens) {
    auto part = [&] { return opened.ToWorld({90, 40, 0}); };
    world.input.MoveMouse(glm::vec2(Camera::Main()->WorldToScreen(part())));
    world.Run(0.2);
    SharedPoint told = Host().pointsAt;

    auto anna = Join("Anna");
    anna->Turn(0);
    anna->Command(anna->id, "CmdMenuActive", *Host().menuActive);
    Control().CmdSetLaser(User(*anna), true);
    opened.SetPosition(ahead + eyes.Right());
    auto endsAt = [&](glm::vec3 point) {
        const Object& end = *User(*anna)->playerLaserMimic->Descendant("LaserPointer/Canvas");
        return Until([&] { return glm::distance(end.Position(), point) < 0.01f; }, {anna.get()});
    };
    const glm::vec3 inTheAir(0, 1, 2);
    EXPECT_TRUE(endsAt(inTheAir)) << "older versions tell no more";
    anna->Command(anna->id, "CmdPointAt", told);
    EXPECT_TRUE(endsAt(part()));
    opened.SetActive(false);
    EXPECT_TRUE(endsAt(inTheAir)) << "it is closed here";
    opened.SetActive(true);
    anna->Command(anna->id, "CmdPointAt", SharedPoint{told.part, {NAN, 7, 0}});
    EXPECT_TRUE(endsAt(opened.ToWorld({-150, 150, 0}))) << "never beside it";
    std::string own = User(*anna)->playerLaserMimic->Descendant("LaserPointer/Canvas/Dot")->ScenePath();
    anna->Command(anna->id, "CmdPointAt", SharedPoint{own, {1, 1, 0}});
    EXPECT_TRUE(endsAt(inTheAir)) << "it would run away from itself";
    Rectangle& text = Rectangle::Create("Text", opened, {300, 900});
    opened.Add<ScrollView>().SetContent(text);
    anna->Command(anna->id, "CmdPointAt", SharedPoint{told.part + "/Text", {0.5f, 0, 0}});
    EXPECT_TRUE(endsAt(opened.ToWorld({0, -150, 0}))) << "these words are scrolled out of sight here";
    opened.Get<Canvas>()->SetKind(Canvas::Kind::Screen);
    EXPECT_TRUE(endsAt(inTheAir)) << "it lies over the screen here";
}

TEST_F(SharedPointerTest, LeavesAPartForWhatLiesBesideItAlsoDuringALiveView) {
    auto pointAt = [&](glm::vec3 place) {
        world.input.MoveMouse(glm::vec2(Camera::Main()->WorldToScreen(opened.ToWorld(place))));
        world.Run(0.2);
        return Host().pointsAt->part;
    };
    opened.Get<Plate>()->targetPadding = 50;
    EXPECT_EQ(pointAt({140, 0, 0}), "Mark/Opened");
    EXPECT_EQ(pointAt({170, 0, 0}), "") << "a mark is also met at its name";
    Object& twin = Object::Create("Opened", mark);
    twin.SetSiblingIndex(0);
    EXPECT_EQ(pointAt({140, 0, 0}), "") << "the others would find the twin";
    twin.SetActive(false);
    EXPECT_EQ(pointAt({140, 0, 0}), "Mark/Opened");
    auto anna = Join("Anna");
    anna->Command(anna->id, "CmdMenuActive", *Host().menuActive);
    ASSERT_TRUE(LiveView::The().ViewUser(User(*anna)));
    EXPECT_EQ(pointAt({240, 0, 0}), "");
}

/// It has a key frame every ten seconds.
struct Film : Component, ScriptTarget {
    bool Play(const PlayRequest&) override { return playing = true; }
    bool Pause() override { return !(playing = false); }
    bool SeekTo(double to, bool exact) override { return seconds = exact ? to : std::floor(to / 10) * 10, true; }
    std::optional<MediaTime> Time() const override { return MediaTime{seconds, length, playing, loops, slowLine}; }
    double seconds = 0, length = 60;
    bool playing = true, loops = false, slowLine = false;
};

TEST_F(SessionTest, AFilmThatWaitsForTheGuidesStaysWhereThatIsPaused) {
    auto anna = Join("Anna");
    Object& object = Object::Create("Film");
    auto& film = object.Add<Film>();
    auto& sync = object.Add<SyncMedia>();
    world.Step();
    sync.ReceiveSync("Video|25");
    EXPECT_GT(film.seconds, 25) << "it is late";
    film.seconds = 12;
    sync.ReceiveSync("Video|10");
    EXPECT_FALSE(film.playing) << "it is ahead";
    sync.ReceiveSync("Video|10.5|Paused");
    world.Run(5);
    EXPECT_FALSE(film.playing);
    sync.ReceiveSync("Video|11.8");
    EXPECT_TRUE(film.playing);

    Control().ToggleLockControls();
    world.Step();
    film.Pause();
    auto tellsOfPause = [&] {
        auto click = anna->Last<LiveView::LiveClick>();
        return click && click->parameters == "Video|12|Paused";
    };
    EXPECT_TRUE(Until(tellsOfPause, {anna.get()}));
}

TEST_F(SessionTest, AFilmThatLoopsStaysInTimeFromRoundToRound) {
    auto& film = Object::Create("Film").Add<Film>();
    auto& sync = film.GetObject().Add<SyncMedia>();
    world.Step();
    film.length = 5, film.loops = true;
    for (auto [here, there] : {std::pair(4.9, 0.1), std::pair(0.1, 4.9)}) {
        film.seconds = here;
        sync.ReceiveSync(fmt::format("Video|{}", there));
        EXPECT_TRUE(film.playing && film.seconds == here);
    }
    film.seconds = 2;
    sync.ReceiveSync("Video|4");
    EXPECT_LT(film.seconds, 2) << "it is late, and jumps into the next round";
    sync.ReceiveSync("Video|4.5");
    EXPECT_FALSE(film.playing) << "it waits there";
}

TEST_F(SessionTest, AFilmThatIsLateDoesNotEndBeforeTheGuides) {
    auto& film = Object::Create("Film").Add<Film>();
    auto& sync = film.GetObject().Add<SyncMedia>();
    world.Step();
    for (double there : {57.5, 58.5, 59.5}) {
        film.seconds = 40;
        sync.ReceiveSync(fmt::format("Video|{}", there));
        EXPECT_TRUE(film.seconds > there && film.seconds < film.length) << film.seconds;
    }
    film.seconds = film.length, film.playing = false;
    sync.ReceiveSync("Video|58");
    world.Run(3);
    EXPECT_FALSE(film.playing) << "it has ended, and would begin anew";
    for (int there = 10; there < 20 && !film.playing; there++) {
        sync.ReceiveSync(fmt::format("Video|{}", there));
        world.Run(1);
    }
    EXPECT_TRUE(film.playing) << "it had been seen before the guide came";
    film.seconds = film.length, film.playing = false;
    sync.ReceiveSync("Video|65");
    EXPECT_FALSE(film.playing) << "the guide's is longer";
}

TEST_F(SessionTest, AFilmIsSeenFromWhereTheGuideHasGoneBackTo) {
    auto& film = Object::Create("Film").Add<Film>();
    auto& sync = film.GetObject().Add<SyncMedia>();
    world.Step();
    for (double there : {0.4, 20.0})
        for (double here : {40.0, film.length}) {
            film.seconds = here, film.playing = here < film.length;
            sync.ReceiveSync(fmt::format("Video|{}", there));
            EXPECT_TRUE(film.playing) << here;
            EXPECT_NEAR(film.seconds, there, 0.6);
        }
}

TEST_F(SessionTest, AFilmOnASlowLinePlaysOnLateInsteadOfJumpingAgainAndAgain) {
    auto& film = Object::Create("Film").Add<Film>();
    auto& sync = film.GetObject().Add<SyncMedia>();
    world.Step();
    auto jumps = [&](bool slowLine, double late) {
        film.slowLine = slowLine;
        film.seconds = 40 - late;
        sync.ReceiveSync("Video|40");
        return film.seconds > 40;
    };
    EXPECT_FALSE(jumps(true, 8)) << "the jump would take as long";
    EXPECT_TRUE(jumps(true, 20)) << "the line was down";
    EXPECT_TRUE(jumps(false, 0.6));
}

struct FilmAllAroundTest : TestDisplay, SessionWorld {
    FilmAllAroundTest() {
        TourState::SetTour(Address::OfTour(Store("one", "One")));
        std::filesystem::copy(TestFilm("seconds.mp4"), content / "one");
        StateManager::appState = AppState::Tour;
    }

    SkyboxVideoManager& films = SkyboxVideoManager::The();
    VideoPlayer& player = films.PanoMediaPlayer();
};

TEST_F(FilmAllAroundTest, IsKeptInTimeAsLongAsItsPlaceIsOpen) {
    auto anna = Join("Anna");
    Control().ToggleLockControls();
    films.Init("seconds.mp4", {});
    auto reports = [&](std::string_view ending) {
        return std::ranges::count_if(anna->All<LiveView::LiveClick>(), [&](auto& click) {
            return click.target == "PanoramaVideo" && click.IsReport() && click.parameters.ends_with(ending);
        });
    };
    EXPECT_TRUE(Until([&] { return reports("") > 0; }, {anna.get()}));

    StateManager::appState = AppState::Menu;
    double standsSince = Time::Now();
    EXPECT_TRUE(Until([&] { return Time::Now() > standsSince + 2.5; }, {anna.get()}));
    EXPECT_FALSE(player.IsPlaying());
    EXPECT_EQ(reports("Paused"), 0) << "on all devices it goes on by itself";
    StateManager::appState = AppState::Tour;
    world.Run(0.1);
    films.Get<SyncMedia>()->ReceiveSync("Video|3");
    EXPECT_GE(player.CurrentTime(), 3);
    LiveView::The().ViewUser(User(*anna));
    films.Get<SyncMedia>()->ReceiveSync("Video|1");
    EXPECT_GE(player.CurrentTime(), 3) << "LIVE VIEW has its own way to keep its time";

    EventManager::onResetPanorama();
    world.Step();
    EXPECT_EQ(films.Get<SyncMedia>(), nullptr) << "the next film has nothing to wait for";
}

TEST_F(FilmAllAroundTest, StandsAndEndsAsTheWatchedVisitorsDoesAndThenGoesOnAsBefore) {
    auto anna = Join("Anna");
    films.Init("seconds.mp4", {});
    ASSERT_TRUE(Until([&] { return player.IsPlaying(); }, {anna.get()}));
    films.Pause();
    Host().isViewedBy = User(*anna);
    auto heard = [&] { return anna->All<LiveView::LiveVideoSync>(); };
    ASSERT_TRUE(Until([&] { return heard().size() > 2; }, {anna.get()})) << "whoever comes later hears of it, too";
    LiveView::LiveVideoSync hers = heard().back();
    EXPECT_FALSE(hers.isPlaying);
    Host().isViewedBy = nullptr;

    hers.fromPlayerId = anna->id;
    auto followsHer = [&](bool plays) {
        hers.isPlaying = plays;
        anna->Send(hers);
        return Until([&] { return player.IsPlaying() == plays; }, {anna.get()});
    };
    for (bool plays : {true, false}) {
        SCOPED_TRACE(plays);
        plays ? films.PlayNow() : void(films.Pause());
        LiveView::The().ViewUser(User(*anna));
        EXPECT_TRUE(followsHer(!plays));
        LiveView::The().StopViewing();
        EXPECT_TRUE(Until([&] { return player.IsPlaying() == plays; }, {anna.get()}));
    }

    int ends = 0;
    player.onFinished.Add(films, [&] { ends++; });
    hers.isPlaying = false;
    hers.currentTime = player.Duration();
    LiveView::The().ViewUser(User(*anna));
    anna->Send(hers);
    EXPECT_TRUE(Until([&] { return ends == 1; }, {anna.get()})) << "what follows the end comes here, too";

    LiveView::The().StopViewing();
    ASSERT_TRUE(Until([&] { return !LiveView::The().IsAway(); }, {anna.get()}));
    LiveView::The().ViewUser(User(*anna));
    hers.currentTime -= 1;
    for (bool plays : {true, false}) EXPECT_TRUE(followsHer(plays));
    LiveView::The().StopViewing();
    EXPECT_TRUE(Until([&] { return ends == 2; }, {anna.get()})) << "the guide's own had ended";
}

TEST_F(FilmAllAroundTest, LeadsTheClassOnWhenItHasEndedDuringALiveView) {
    struct Way : Navigator {
        void OpenPanorama(std::string_view node, std::string_view, bool) override { to = node; }
        std::string to;
    } way;
    auto anna = Join("Anna");
    Control().ToggleLockControls();
    Record place;
    place.Set("input_video_endaction", "{next}");
    films.Init("seconds.mp4", place);
    ASSERT_TRUE(Until([&] { return player.IsPlaying(); }, {anna.get()}));
    LiveView::The().ViewUser(User(*anna));
    way.PlugIn();
    ASSERT_TRUE(Until([&] { return player.CurrentTime() == player.Duration(); }, {anna.get()}));
    way.to.clear(); // nobody is led on who watches another user
    LiveView::The().StopViewing();
    EXPECT_TRUE(Until([&] { return way.to == "next"; }, {anna.get()}));
}

TEST_F(SessionTest, AFilmThatAWatchedVisitorHasPausedStandsAtTheGuideToo) {
    auto anna = Join("Anna");
    Object& object = Object::Create("Film");
    auto& film = object.Add<Film>();
    auto& sync = object.Add<SyncMedia>();
    LiveView::The().ViewUser(User(*anna));
    world.Step();
    ASSERT_TRUE(Control().Status().viewing);
    sync.ReceiveSync("Video|20|Paused");
    EXPECT_TRUE(!film.playing && film.seconds == 20) << "it was paused before the guide came";
    sync.ReceiveSync("Video|20");
    EXPECT_TRUE(film.playing);
    LiveView::The().StopViewing();

    film.Pause();
    Host().isViewedBy = User(*anna);
    for (int second = 20; second < 22; second++) {
        film.seconds = second;
        auto tells = [&] {
            auto click = anna->Last<LiveView::LiveClick>();
            return click && click->parameters == fmt::format("Video|{}|Paused", second);
        };
        EXPECT_TRUE(Until(tells, {anna.get()})) << "whoever comes later hears of it, too";
    }
}

TEST_F(SessionTest, JoiningKeepsAQuizAndOnlyOthersResetIt) {
    auto anna = Join("Anna");
    anna->Command(Control().Id(), "CmdSetScoreForPlayer", LightVisitor::Named{anna->id}, 4);
    ASSERT_TRUE(Until([&] { return User(*anna)->score == 4; }, {anna.get()}));
    anna->Command(Control().Id(), "CmdSetScoreForPlayer", LightVisitor::Named{anna->id}, 0);
    ASSERT_TRUE(Until([&] { return User(*anna)->score == 0; }, {anna.get()}));
    EXPECT_FALSE(anna->Last<ResetQuiz>()) << "her own report";
    Control().CmdSetScoreForPlayer(User(*anna), 0);
    ASSERT_TRUE(Until([&] { return anna->Last<ResetQuiz>().has_value(); }, {anna.get()}));
}

TEST_F(SessionTest, ThePointsOfWhoPlaysAloneGiveWayToTheSession) {
    preferences.allowLearning.SetForThisRun(true);
    preferences.showScoreToUser.SetForThisRun(true);
    QuizManager::The().questions.Add({});
    auto showsPoints = [] { return World::Get().FindByPath("Quiz/Score") != nullptr; };
    Host().LeaveSession();
    world.Run(0.1);
    EXPECT_TRUE(showsPoints());
    Host().JoinSession();
    world.Run(0.1);
    EXPECT_FALSE(showsPoints());
    Manager().StopHost();
    world.Run(0.1);
    EXPECT_TRUE(showsPoints());
}

TEST_F(SessionTest, ArrowsOfAGuideAloneReachTheOthers) {
    auto anna = Join("Anna"), ben = Join("Ben", "S-2");
    auto all = {anna.get(), ben.get()};
    using Arrows = GuiArrowsControl::FocusArrows;
    anna->Send(Arrows{anna->id, true, {0, 0, 9}, "storage://a/b.xml|node1"});
    anna->Command(anna->id, "CmdSetGaze", false);
    ASSERT_TRUE(Until([&] { return !User(*anna)->usesGaze; }, all));
    EXPECT_FALSE(ben->Last<Arrows>());
    Control().ToggleGuideMode(*User(*anna));
    anna->Send(Arrows{anna->id, true, {0, 0, 9}, "storage://a/b.xml|node1"});
    ASSERT_TRUE(Until([&] { return ben->Last<Arrows>().has_value(); }, all));

    auto shown = [] { return GUIArrows::The().AreShown(); };
    auto lead = [&] { anna->Send(Arrows{anna->id, true, {0, 0, 9}, Host().tourNodePan->TourNode()}); };
    lead();
    ASSERT_TRUE(Until(shown, all));
    Host().LeaveSession();
    EXPECT_TRUE(Until([&] { return !shown(); }, all)) << "who goes on alone would keep them";
    Host().JoinSession();
    lead();
    ASSERT_TRUE(Until(shown, all));
    anna.reset();
    EXPECT_TRUE(Until([&] { return !shown(); }, {ben.get()})) << "they go with the guide";
}

TEST_F(SessionTest, NewUsersGetWhatHoldsForAll) {
    Control().ToggleOtherMics();
    Control().ToggleSoundsEveryone();
    auto anna = Join("Anna");
    EXPECT_FALSE(User(*anna)->isMicAllowed || User(*anna)->isSoundAllowed);
    EXPECT_EQ(SoundMixer::Get().backgroundVolume, 0);
}

TEST_F(SessionTest, TheStationTellsItsAddressInTheNetworkThatItHasJoinedLater) {
    LumoraConfig::localIP = "192.0.2.7"; // that of the network before
    world.Run(4);
    std::string address = fmt::format("{}:{}", NetworkTools::GetLocalIP(), Manager().Port());
    EXPECT_NE(StartNetwork::The().ServerStatusText().find(address), std::string::npos)
        << StartNetwork::The().ServerStatusText();
    EXPECT_EQ(LanguageParameters::FormatText("{[LOCALIP]} {[SERVERADDRESS]}"),
              NetworkTools::GetLocalIP() + " " + address);
}

TEST_F(SessionTest, ADeviceThatWasCutOffTakesItsPlaceAgain) {
    auto anna = Join("Anna"), nameless = Join("Ben", ""), copied = Join("Dora");
    uint32_t before = anna->id;
    User(*copied)->Owner()->address = "192.168.1.7";
    for (int i = 0; i < 100; i++) { // Anna's device sends nothing
        std::this_thread::sleep_for(std::chrono::milliseconds(20));
        world.Step();
    }
    auto again = Join("Anna"), other = Join("Cem", "");
    EXPECT_EQ(Control().GetPlayerScript(before), nullptr);
    EXPECT_TRUE(User(*nameless)) << "an empty serial number is no one's own";
    EXPECT_TRUE(User(*copied)) << "both computers were copied from one disk";
    EXPECT_EQ(Control().GetPlayers().size(), 5u);
}

TEST_F(SessionTest, WhoHasLeftGoesOnAloneAlsoAfterBeingCutOff) {
    auto ben = Join("Ben");
    auto take = [&](bool part) {
        ben->Command(ben->id, "CmdJoin", part);
        EXPECT_TRUE(Until([&] { return User(*ben)->isJoined == part; }, {ben.get()}));
    };
    Control().ToggleLockControls();
    auto comeBack = [&](bool wishesToJoin) {
        auto request = Ask("Ben");
        request.authAutoJoin = wishesToJoin;
        ben = Come(std::move(request));
        EXPECT_TRUE(Until([&] { return ben->id && User(*ben); }, {ben.get()}));
    };
    take(false);
    comeBack(false);
    EXPECT_FALSE(User(*ben)->isJoined || User(*ben)->isFollowing || User(*ben)->isLockedBy);
    comeBack(true);
    EXPECT_TRUE(User(*ben)->isLockedBy) << "the player was started anew, or this is a copy of that computer";
    take(false);
    take(true);
    EXPECT_TRUE(User(*ben)->isLockedBy);
    Manager().StopHost();
    ASSERT_TRUE(Manager().StartHost(0));
    comeBack(false);
    EXPECT_FALSE(User(*ben)->isJoined) << "only the guide's program was started anew";
}

TEST_F(SessionTest, WhoSaysThatTheyAreSomebodyElseStaysWhereTheyHaveJustGone) {
    Control().LeaveSession();
    EventManager::onNextVisitor(true);
    EXPECT_FALSE(preferences.autoJoin.Get());
    EventManager::onNextVisitor(false);
    EXPECT_TRUE(preferences.autoJoin.Get()) << "a public screen has begun anew";
}

TEST(TourPlacesTest, EveryDeviceFindsThem) {
    StorageManager::internalStoragePath = "/data/tours/";
    StorageManager::internalFound = true;
    struct Case {
        std::string_view own, shared;
    };
    for (auto& [own, shared] : {Case{"file:///data/tours/A/t.xml", "storage://A/t.xml"},
                                Case{"https://example.org/t.xml", "https://example.org/t.xml"}}) {
        EXPECT_EQ(SharedTourAddress(own), shared);
        EXPECT_EQ(OwnAddress(shared), own);
    }
    std::string bundled = "file://" + (Folders::Assets() / "tours/lighthouse-point/pano.xml").string();
    EXPECT_EQ(SharedTourAddress(bundled), "stream://lighthouse-point/pano.xml");
    EXPECT_EQ(OwnAddress("stream://lighthouse-point/pano.xml"), bundled);
    EXPECT_EQ(SharedTourAddress("file:///home/anna/castle/pano.xml"), "storage://castle/pano.xml");
    for (auto* bad : {"storage://../x.xml", "stream://../../x.xml", "file:///etc/passwd", "../x.xml"})
        EXPECT_EQ(OwnAddress(bad), "") << bad;
}

TEST(StartNetworkTest, AddressesAreWholeOnes) {
    struct Case {
        std::string_view typed, used;
    };
    for (auto& [typed, used] :
         {Case{"192.168.1.20", "kcp://192.168.1.20:7777"}, Case{"10.0.0.5:7780/", "kcp://10.0.0.5:7780"},
          Case{"kcp://station.school.org", "kcp://station.school.org:7777"},
          Case{"http://10.0.0.5", "kcp://10.0.0.5:7777"}, Case{"0.0.0.0", ""}, Case{"10.0.0.5garbage", ""},
          Case{"10.0.0.256", ""}, Case{"10.0.0.5:70000", ""}, Case{"10.0.0.5:0", ""}, Case{"station", ""},
          Case{"", ""}})
        EXPECT_EQ(StartNetwork::ValidateAddress(typed), used) << typed;
}

TEST(StartNetworkTest, JoinFindsTheGuideWhoAnswersWhateverHappensByItself) {
    FreshDevice world;
    Customization::Get().appSettings.projectCode = "School";
    Customization::Get().appSessionSettings.broadcastAddress = "127.0.0.1";
    Preferences::Init();
    LanguageTools::Init();
    Object& object = Object::Create("Network");
    object.Add<CustomNetworkManager>();
    object.Add<CustomNetworkDiscovery>();
    auto& network = object.Add<StartNetwork>();
    auto says = [&](std::string_view text) {
        return world.StepUntil([&] { return network.StatusText().find(text) != std::string::npos; });
    };
    for (bool byItself : {false, true}) {
        SCOPED_TRACE(byItself);
        preferences.autoConnect.SetForThisRun(byItself);
        network.ConnectToServer();
        EXPECT_TRUE(says("Looking for a guide"));
        world.Run(5);
        EXPECT_TRUE(says("No guide answers")) << network.StatusText();

        network.ConnectToServer();
        world.Run(1);
        CustomNetworkDiscovery::OnRemoteFound({.uri = "kcp://127.0.0.1:7779", .projectCode = "School"});
        EXPECT_TRUE(says("Connecting to 127.0.0.1:7779")) << network.StatusText();
        network.DisconnectFromServer();
    }
    preferences.autoDetect.SetForThisRun(false);
    for (auto [typed, answer] : {std::pair("", "No address specified"), {"station", "Invalid address: station"}}) {
        preferences.manualServerUrl.SetForThisRun(typed);
        network.ConnectToServer();
        EXPECT_EQ(network.StatusText(), answer);
    }
}

TEST(DiscoveryTest, ASearchRepeatedByAnotherDeviceIsNone) {
    FreshDevice world;
    UdpSocket network;
    ASSERT_TRUE(network.Open());
    int port = network.Port();
    Customization::Get().appSettings.projectCode = "School";
    Customization::Get().appSessionSettings.broadcastAddress = "127.0.0.1";
    Preferences::Init();
    preferences.discoveryPort.SetForThisRun(port);
    auto& discovery = Object::Create("Discovery").Add<CustomNetworkDiscovery>();
    discovery.StartDiscovery();
    discovery.BroadcastDiscoveryRequest();
    auto heard = network.Receive(5);
    ASSERT_TRUE(heard);
    EXPECT_EQ(heard->data.find("School"), heard->data.npos);

    network.Close();
    ASSERT_TRUE(discovery.AdvertiseServerGuarded());
    std::vector<std::string> found;
    CustomNetworkDiscovery::OnHeadsetFound.Add(
        discovery, [&](auto&, auto&, const EndPoint& from) { found.push_back(from.address); });
    for (auto* address : {"127.0.0.2", "127.0.0.1"}) ASSERT_TRUE(SendAsOtherDevice(heard->data, port, address));
    EXPECT_TRUE(world.StepUntil([&] { return !found.empty(); }));
    EXPECT_EQ(found, std::vector<std::string>{"127.0.0.1"});
}

TEST(DiscoveryTest, ASearchTellsTheNetworkNothingOfAPersonWithoutConsent) {
    FreshDevice world;
    UdpSocket network;
    ASSERT_TRUE(network.Open());
    Customization::Get().appSettings.projectCode = "Lumora";
    Customization::Get().appSessionSettings.broadcastAddress = "127.0.0.1";
    Customization::Get().privacySettings.usePrivacyConsent = true;
    Preferences::Init();
    preferences.discoveryPort.SetForThisRun(network.Port());
    preferences.userName.SetForThisRun("Anna");
    AppInfo::userDeviceSerial = "SERIAL-7";
    AppInfo::streamServerPort = 3456;
    TourState::SetTour(Address::OfTour("https://example.org/clinic/t.xml"));
    auto& discovery = Object::Create("Discovery").Add<CustomNetworkDiscovery>();
    for (bool consent : {false, true}) {
        preferences.consentDataStorage.SetForThisRun(consent);
        discovery.StartDiscovery();
        discovery.BroadcastDiscoveryRequest();
        auto heard = network.Receive(5);
        ASSERT_TRUE(heard);
        for (auto* personal : {"SERIAL-7", "Anna", "clinic"})
            EXPECT_EQ(heard->data.find(personal) != heard->data.npos, consent) << personal;
        EXPECT_NE(heard->data.find("Lumora"), heard->data.npos);
        ByteReader reader(heard->data);
        reader.U64();
        EXPECT_EQ(reader.Read<DiscoveryRequest>().velaServerPort, 3456) << "else no guide finds the headset";
    }
    AppInfo::streamServerPort = 0;
    TourState::currentTourXml.clear();
    AppInfo::userDeviceSerial.clear();
}

} // namespace
} // namespace lumora
