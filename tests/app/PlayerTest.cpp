/*
 * Runs the player as a whole, from the splash to menus, tours and their failures, against a local
 * web server and scripted devices. Most tests start a small tour with the nodes a and b, act as a
 * visitor would by clicks, keys or a laser, and wait for the node that should then be shown. A
 * recurring rule is that a tour that can't be opened leaves the visitor where they were, with the
 * reason on display. Subscriptions count events in the background to prove that something happened
 * once or not at all.
 */
#include "PlayerTest.h"

#include "app/SplashScreen.h"
#include "content/InternetManager.h"
#include "engine/base/Digests.h"
#include "foundation/ports/GuidedSession.h"
#include "foundation/ports/Quiz.h"
#include "foundation/values/ViewAngles.h"
#include "hotspots/HotspotVR.h"
#include "learning/quiz/QuizManager.h"
#include "media/overlays/MediaOverlay.h"
#include "scripts/VRScript.h"
#include "skin/SkinGlobals.h"
#include "state/tour/NodeObjects.h"
#include "support/Films.h"
#include "support/PlainTour.h"
#include "support/TestPaths.h"
#include "tour/BackButton.h"
#include "ui/dialogs/DialogManager.h"
#include "ui/dialogs/ViewMessage.h"
#include "ui/headset/MagnifyingGlass.h"
#include "ui/web/WebViewHandler.h"
#include "xr/devices/XRManager.h"
#include "xr/pointing/ControllerHandler.h"

namespace lumora {

namespace {

TEST_F(PlayerTest, TheSplashEndsOnceAndOnTimeEvenWhenItIsHeldUp) {
    Customization::Get().appGraphics.splashScreenTime = 5;
    int ends = 0;
    Subscription counting = SplashController::onSplashScreenFinished.Add([&] { ends++; });
    // Set before the scene is built, and never cleared: the splash has to end by itself.
    SplashController::pauseSplash = true;
    Player::BuildScene({});
    world.Run(11.9);
    // Held up, the splash outlasts its 5 seconds but not for ever. It ends once between 11.9 and
    // 13.2 seconds, and the log says that it was forced. The fade comes after that, and the long
    // run at the end shows that nothing ends a second time.
    EXPECT_EQ(ends, 0);
    world.Run(1.3);
    EXPECT_EQ(ends, 1);
    EXPECT_FALSE(SplashController::splashAndFadeFinished);
    world.Run(20);
    EXPECT_EQ(ends, 1);
    EXPECT_TRUE(SplashController::splashAndFadeFinished && StateManager::IsMenu());
    EXPECT_TRUE(world.Logged("forcing end"));
}

TEST_F(PlayerTest, TheViewTurnsAsSoonAsItCanBeSeen) {
    Player::BuildScene("small/pano.xml");
    ASSERT_TRUE(world.StepUntil([] { return SplashController::splashFinished; }) && Shows("a"));
    world.Run(0.3); // nobody can drag what has only just appeared
    float pan = GetCameraPan();
    world.input.MoveMouse({640, 360});
    world.Step();
    world.input.Press();
    // Six positions from 640 down to 440 make a drag of 200 pixels, with a step for each so that
    // it is seen as a movement.
    for (float x = 640; x > 400; x -= 40) {
        world.input.MoveMouse({x, 360});
        world.Step();
    }
    world.input.Release();
    // Checked after the drag: the fade is still going on, so the view was turned during it and not
    // afterwards.
    EXPECT_FALSE(SplashController::splashAndFadeFinished);
    EXPECT_GT(std::abs(GetCameraPan() - pan), 5);
}

TEST_F(PlayerTest, AnEncipheredTourWearsItsEncipheredSkin) {
    AppSettings& settings = Customization::Get().appSettings;
    settings.useEncryption = true;
    settings.encKey = settings.encIV = "0123456789abcdef";
    // Enciphers the text with the given key and serves it as an attribute of a single element,
    // whose name does not matter. A different key is passed to play a file from another app.
    auto serve = [&](const char* path, const std::string& xml, std::string_view key) {
        server.Serve(path, {"<Any CipherText='" + ToBase64(EncryptAes(xml, key, settings.encIV)) + "'/>"});
    };
    std::string skin = "<skin><elements><element><id>plate</id><type>rectangle</type></element></elements></skin>";
    serve("/pano.xml", tourXml, settings.encKey);
    serve("/skin.xml", skin, settings.encKey);
    Start(server.Address("/pano.xml"));
    ASSERT_TRUE(Shows("a"));
    // Exactly one such element proves that the skin was deciphered and built along with the tour.
    EXPECT_EQ(SkinGlobals::ElementsWithId("plate").size(), 1);

    std::string mistakes;
    Subscription listening = EventManager::onAuthorError.Add([&](auto& text) { mistakes += text; });
    // The wrong key has the same length as the right one, so only its content is at fault. A skin
    // that can't be read costs the tour nothing but the skin: the author is told and node a is
    // still shown.
    serve("/skin.xml", skin, "another app's ke");
    Session().RestartTour();
    ASSERT_TRUE(world.StepUntil([&] { return !mistakes.empty(); }) && Shows("a"));
    EXPECT_TRUE(mistakes.starts_with("The skin is left out")) << mistakes;

    // When the tour itself can't be read there is nothing to go on with, so this time the user
    // gets the message.
    serve("/pano.xml", tourXml, "another app's ke");
    Session().RestartTour();
    EXPECT_NE(Message().find("encrypted for another app"), std::string::npos);
    EXPECT_TRUE(world.Logged("skin.xml: It is encrypted") && world.Logged("pano.xml: It is encrypted"));
}

TEST_F(PlayerTest, ANodeThatLacksTilesComesAgainWithTheInternetAsTheUserLooks) {
    std::string note = "<hotspots><hotspot id='note' description='Words'/></hotspots></panorama>",
                xml = Replace(tourXml, "tile3url='face.png'", "tile3url='late.png'");
    server.Serve("/pano.xml", {Replace(xml, "</panorama>", note)});
    Start(server.Address("/pano.xml"));
    ASSERT_TRUE(Shows("a") && NodeState::TilesMissing());
    EXPECT_TRUE(world.Logged("late.png"));
    // The head's angles have the opposite sign to the camera's: a pitch of -20 and a yaw of -70
    // are the tilt of 20 and the pan of 70 expected below.
    XRManager::The().rig.head->SetRotation(Euler(-20, -70, 0));
    XRManager::The().SetCameraFov(40, VerticalFov, true);
    world.Run(1);

    int loads = 0;
    Subscription counting = EventManager::onTourExtrasLoaded.Add([&](auto&, auto&) { loads++; });
    server.Serve("/late.png", {EncodePng(Image(8, 8))});
    // A Ref, so that the check below can tell whether the hotspot still exists. Had the node been
    // loaded anew, it would be gone.
    Ref<HotspotVR> open = NodeObjects::All<HotspotVR>().front();
    open->MyClick();
    InternetManager::onInternetAvailable();
    world.Run(3);
    ASSERT_TRUE(loads == 0 && open && open->IsOpen()) << "it would close what is open";
    open->Close();
    // With nothing open any more, the same event has to load the node again, once, and keep pan,
    // tilt and field of view as the user had them.
    InternetManager::onInternetAvailable();
    ASSERT_TRUE(world.StepUntil([&] { return loads == 1; }) && Shows("a"));
    EXPECT_FALSE(NodeState::TilesMissing());
    glm::vec3 view(GetCameraPan(), GetCameraTilt(), GetCameraFov(VerticalFov));
    EXPECT_LT(glm::distance(view, glm::vec3(70, 20, 40)), 0.1) << view.x << " " << view.y << " " << view.z;

    InternetManager::onInternetAvailable();
    world.Run(3);
    EXPECT_EQ(loads, 1) << "one that is whole stays";
}

TEST_F(PlayerTest, TheSplashPlaysItsFilm) {
    AppGraphics& graphics = Customization::Get().appGraphics;
    graphics.useSplashVideo = true;
    graphics.splashVideoPath = TestFilm("seconds.mp4").string();
    graphics.splashScreenTime = 3;
    Player::BuildScene({});
    world.Step();
    Ref<VideoPlayer> film = SplashScreen::The().Get<VideoPlayer>();
    // The film's time is about half a second behind the 2 seconds watched, so its start takes part
    // of the splash. After 1.7 more seconds the 3 seconds of the splash are over and the film has
    // to be closed.
    Watch(world, *film, 2);
    EXPECT_NEAR(film->CurrentTime(), 1.5, 0.1);
    // The picture has to use the film's own texture, not a still one.
    EXPECT_EQ(SplashScreen::The().GetObject().GetBelow<Picture>()->GetTexture(), film->GetTexture());
    Watch(world, *film, 1.7);
    EXPECT_TRUE(SplashController::splashFinished && !film->IsOpen());
}

TEST_F(PlayerTest, WithoutItsFilmTheSplashShowsItsPicture) {
    Customization::Get().appGraphics.useSplashVideo = true;
    Customization::Get().appGraphics.splashVideoPath = "none.mp4";
    Player::BuildScene({});
    ASSERT_TRUE(StandUntil(world, [&] { return world.Logged("Error loading splash video none.mp4"); }));
    // Counted from the error, the splash ends between 4.5 and 5.2 seconds, so a film that fails
    // neither cuts it short nor holds it up for long.
    world.Run(4.5);
    EXPECT_TRUE(World::Get().FindByPath("Splash/Picture/Still") && !SplashController::splashFinished);
    world.Run(0.7);
    EXPECT_TRUE(SplashController::splashFinished);
}

TEST_F(PlayerTest, InAHeadsetALaserLeadsThroughTheIslandAndTheSecondButtonBack) {
    LumoraConfig::Get().buildForBrand = XRDeviceBrand::Pico;
    const glm::vec3 eyes(0, 1.6f, 0), hand(0.2f, 1.3f, 0.3f);
    script->next.head = Pose{eyes};
    // A reference into the scripted device's next state: what is written through it is what the
    // device reports in the following steps.
    auto& controller = script->next.controllers.right.emplace(ControllerState{.aim = Pose{hand}});
    // Presses and releases a button, with time after each so that both changes are noticed.
    auto tap = [&](std::optional<bool>& button) {
        for (bool held : {true, false}) {
            button = held;
            world.Run(0.3);
        }
    };
    // Points the controller at an object. Its poses are given in the room, which can be moved or
    // turned within the scene, so the target is first brought into the space of the controller's
    // parent. The direction then runs from the hand to the target.
    auto aimAt = [&](const Object& object) {
        glm::vec3 inRoom = ControllerHandler::activeController->Parent()->ToLocal(object.Position());
        controller.aim->rotation = LookRotation(inRoom - hand);
        world.Run(0.3);
    };
    Start(std::string("file://") + TestPaths::assets + "/tours/lighthouse-point/pano.xml");
    ASSERT_TRUE(Shows("node1"));
    for (HotspotVR* hotspot : World::Get().All<HotspotVR>())
        if (hotspot->x_targetnode == "node2") aimAt(hotspot->GetObject().GetBelow<Canvas>()->GetObject());
    tap(controller.trigger);
    ASSERT_TRUE(Shows("node2"));

    // Counts the overlays that stand open; the last argument picks the member that is compared.
    auto opened = [] {
        return std::ranges::count(NodeObjects::All<MediaOverlay>(), MediaOverlay::Stand::Opened, &MediaOverlay::stand);
    };
    VRScript::GetElement("Point07")->Click();
    world.Run(0.5);
    EXPECT_EQ(opened(), 1);
    // The second button closes the innermost thing first. The overlay goes with this press, and
    // only the next one leads to the menu.
    tap(controller.secondary);
    EXPECT_EQ(opened(), 0);

    tap(controller.secondary);
    // Other labels may bear the same words, so only one that lies within a button is aimed at.
    for (Label* label : World::Get().All<Label>())
        if (label->Text() == "The cove" && label->GetObject().GetAbove<Button>()) aimAt(label->GetObject());
    tap(controller.trigger);
    ASSERT_TRUE(Shows("node4"));

    // One step back from node4 has to show node1. Three more clicks without a pause then lead out
    // of the tour into the menu.
    auto& back = *Session().GetObject().Get<BackButton>();
    back.OnClick();
    ASSERT_TRUE(Shows("node1"));
    for (int click = 0; click < 3; click++) back.OnClick();
    world.Run(0.3);
    EXPECT_TRUE(StateManager::IsMenu());
}

TEST_F(PlayerTest, TheIslandsScriptsRememberWhatTheVisitorHasRead) {
    Start(std::string("file://") + TestPaths::assets + "/tours/lighthouse-point/pano.xml");
    ASSERT_TRUE(Shows("node1"));
    auto visit = [&](const char* node) {
        Navigator::Get().OpenPanorama(node);
        ASSERT_TRUE(Shows(node));
    };
    auto hidden = [](const char* id) { return VRScript::GetElement(id)->Hidden(); };
    // Clicks twice, once to open and once to close. The half second after each lets the change
    // finish and the scripts run.
    auto read = [&](const char* id) {
        for (int click = 0; click < 2; click++) {
            VRScript::GetElement(id)->Click();
            world.Run(0.5);
        }
    };
    read("Point07");
    EXPECT_EQ(VRScript::GetElement("Point07")->Get<HotspotVR>()->Title(), "Seven sheep and one visitor");

    // Sock_hidden stays hidden until Point05 in another node has been read. The visits in between
    // load other nodes, so what was read has to be remembered beyond the node.
    visit("node4");
    EXPECT_TRUE(hidden("Sock_hidden"));
    visit("node2");
    read("Point05");
    visit("node4");
    EXPECT_FALSE(hidden("Sock_hidden"));

    visit("node5");
    // Nothing is clicked here: the element has to appear by itself within 3 seconds.
    EXPECT_TRUE(hidden("Supper_hidden"));
    world.Run(3);
    EXPECT_FALSE(hidden("Supper_hidden"));

    visit("node8");
    // This Point07 belongs to node8 and behaves differently from the one in node1: it hides after
    // being read and is back 5 seconds later.
    read("Point07");
    EXPECT_TRUE(hidden("Point07"));
    world.Run(5);
    EXPECT_FALSE(hidden("Point07"));
}

TEST_F(PlayerTest, EscapeLeadsThroughTheMenuInATourToAllToursAndBack) {
    Start(server.Address("/pano.xml"));
    ASSERT_TRUE(Shows("a"));
    Escape();
    EXPECT_TRUE(DialogManager::IsDialogOpen("TourDialog"));
    // A page that lies over the dialog takes the first Escape and leaves the dialog open; the next
    // one closes the dialog.
    auto& page = Object::Create("Page").Add<WebViewHandler>();
    page.isVisible = true;
    Escape();
    EXPECT_TRUE(!page.isVisible && DialogManager::IsDialogOpen("TourDialog")) << "a link's page lies over it";
    Escape();
    EXPECT_FALSE(DialogManager::IsDialogOpen("TourDialog"));
    Escape();
    Click("The other place");
    ASSERT_TRUE(Shows("b"));
    Escape();
    Click("All tours");
    Click("Add a tour");
    // The keys leave the field and the panel first, then the menu.
    for (int step = 0; step < 2; step++) Escape();
    EXPECT_TRUE(StateManager::IsMenu() && TourLists::currentMenu == "Featured");
    // The tour has stayed open behind the menu, so one more Escape returns to node b without a new
    // start.
    Escape();
    EXPECT_TRUE(Shows("b"));

    Escape();
    Click("All tours");
    Click("Down to the cove");
    // The type tells this tour from the one before, and waiting for the extras makes sure that it
    // has arrived completely.
    EXPECT_TRUE(world.StepUntil([] { return TourState::tourXmlType == "krpano" && NodeState::extrasLoaded; }));
}

TEST_F(PlayerTest, EveryFormOfAddressOpens) {
    Start({});
    // Three spellings of one file: with a backslash, with a scheme, and with %61 for the letter a.
    // All have to end in the same stored address, or one tour would count as several.
    for (std::string address : {"small\\pano.xml", "storage://small/pano.xml", "storage://sm%61ll/pano.xml"}) {
        auto open = [&] { Session().StartTour(Address::OfTour(address), TourType::Storage, true); };
        EXPECT_TRUE(Begins(open, "a")) << address;
        EXPECT_EQ(TourState::currentTourXml, "file://" + StorageManager::internalStoragePath + "small/pano.xml");
    }
    // The slash in the query must not be taken for part of the path. The tour is started as a
    // stored one, and the type has to be corrected to Online from the address.
    auto web = Address::OfTour(server.Address("/pano.xml?from=a/b"));
    EXPECT_TRUE(Begins([&] { Session().StartTour(web, TourType::Storage, true); }, "a"));
    EXPECT_EQ(TourState::currentTourType, TourType::Online);
    EXPECT_TRUE(Begins([&] { Session().RestartTourAtNode("b"); }, "b"));
    EXPECT_TRUE(Begins([&] { Session().RestartTour(); }, "a"));
    EXPECT_FALSE(TourState::IsVisited(TourState::currentTourXml, 1));
}

TEST_F(PlayerTest, ATourThatDoesNotOpenEndsInTheMenuWithTheReason) {
    // The first 60 characters alone leave the XML unfinished. The next two are well formed but ask
    // for a newer app or are enciphered.
    server.Serve("/broken.xml", {tourXml.substr(0, 60)});
    server.Serve("/newer.xml", {"<tour appversion='99.0'><panorama id='a'/></tour>"});
    server.Serve("/locked.xml", {"<encrypted>abc</encrypted>"});
    const std::pair<std::string, const char*> cases[] = {
        {server.Address("/broken.xml"), "damaged"},
        {server.Address("/newer.xml"), "version"},
        {server.Address("/locked.xml"), "encrypted"},
        {"nowhere/pano.xml", "File not found"},
    };
    Start({});
    for (auto& [address, reason] : cases) {
        // The node b is asked for as well, which must not change which reason is given.
        Session().StartTour(Address::OfTour(address), TourType::Storage, true, "b");
        std::string message = Message();
        EXPECT_NE(message.find(reason), message.npos) << message;
        // The screen has to be visible again, since a fade that had begun for the new tour would
        // otherwise leave the visitor in the dark.
        EXPECT_TRUE(StateManager::IsMenu() && StateManager::fadeState == FadeState::Visible) << address;
        Click("OK");
        Escape();
        EXPECT_TRUE(StateManager::IsMenu()) << "there is no tour to go back to";
    }
    // Only the tour is served in this folder, not the pictures it names relative to itself. The
    // address stops at the folder, so the file name has to be added.
    server.Serve("/dark/pano.xml", {tourXml});
    Session().StartTour(Address::OfTour(server.Address("/dark/")), TourType::Online, true);
    EXPECT_NE(Message().find("Its pictures are not where they should be"), std::string::npos);
    EXPECT_TRUE(StateManager::IsMenu() && StateManager::fadeState == FadeState::Visible);
    EXPECT_TRUE(world.Logged("No picture of node a"));
    Click("Stay here");
    // A tour that has failed to load can be loaded a moment later.
    Session().StartTour(Address::OfTour(Replace(server.Address("/later.xml"), "//", "//me:secret@")), TourType::Online,
                        true, "b");
    std::string message = Message();
    EXPECT_NE(message.find("nothing at this address"), message.npos) << message;
    EXPECT_TRUE(StateManager::IsMenu());
    server.Serve("/later.xml", {tourXml});
    Click("Try again");
    // Trying again has to remember the node that was wanted at first; the tour would begin at a.
    EXPECT_TRUE(Shows("b"));
    EXPECT_TRUE(world.Logged("[TourArrival]"));
    // The address carried a name and a password. The arrival is logged, but the password must not
    // appear in the log.
    EXPECT_EQ(world.LogText().find("secret"), std::string::npos);
}

TEST_F(PlayerTest, WhatIsRefusedLeavesTheOpenTourAsItIs) {
    Start("small/pano.xml");
    ASSERT_TRUE(Shows("a"));
    // One address climbs out of the storage folder, the other has a scheme that is not supported.
    // Both have to be turned down before the open tour is touched.
    for (auto* address : {"storage://../../pano.xml", "bundle://small/pano.xml"}) {
        Session().StartTour(Address::OfTour(address), TourType::Storage, true);
        EXPECT_NE(Message().find("did not open"), std::string::npos);
        Escape();
        EXPECT_TRUE(Shows("a"));
    }
    EXPECT_TRUE(world.Logged("leaves its folder") && world.Logged("No tour can be fetched"));

    // A visitor who follows a guide and is locked. Their own start is ignored, which the empty
    // list of requests proves, and Escape opens no menu. The start that comes from the session is
    // still carried out.
    struct Led : GuidedSession {
        Led() { PlugIn(); }
        SessionStatus Status() const override {
            return {.available = true, .joined = true, .following = true, .locked = true};
        }
    } led;
    Session().StartTour(Address::OfTour(server.Address("/pano.xml")), TourType::Online, true);
    Escape();
    EXPECT_TRUE(server.Requests().empty());
    EXPECT_FALSE(DialogManager::IsDialogOpen("TourDialog"));
    Session().StartTourFromSession(Address::OfTour(server.Address("/pano.xml")), TourType::Online, true);
    EXPECT_TRUE(Shows("a"));
    EXPECT_EQ(TourState::currentTourType, TourType::Online);
}

TEST_F(PlayerTest, ATourThatCanNotBeReadTakesNeitherTheOpenOneNorItsQuizNorTheClass) {
    Start(server.Address("/pano.xml"));
    ASSERT_TRUE(Shows("a"));
    Session().OpenPanorama("b");
    ASSERT_TRUE(Shows("b"));
    // Collects the names of the methods that are passed on to the class. It stays empty as long as
    // nothing was announced.
    struct Leads : GuidedSession {
        Leads() { PlugIn(); }
        void TakeClick(std::string_view, const Object&, std::string_view, std::string_view method,
                       std::string_view) override {
            clicks += method;
        }
        std::string clicks;
    } session;
    struct Asks : Quiz {
        Asks() { PlugIn(); }
        // Counts and agrees at once. The action that was held back runs inside leave, so without
        // this call the tour would not restart.
        void GiveUp(const std::function<void()>& leave, const std::vector<std::string>&) override {
            given++;
            leave();
        }
        int given = 0;
    } quiz;

    // The tour is damaged only after it has been opened. The new file has to be read before the
    // quiz is given up or the class is told, so a failure leaves node b, an empty list and a count
    // of 0.
    server.Serve("/pano.xml", {tourXml.substr(0, 60)});
    Session().RestartTour();
    EXPECT_NE(Message().find("stays open"), std::string::npos);
    Click("OK");
    EXPECT_TRUE(Shows("b") && session.clicks.empty() && !quiz.given) << session.clicks;

    // The same from the menu: after the failure the menu stays, and Escape still leads back to
    // node b.
    Session().ShowMenu(true);
    Session().StartTour(Address::OfTour(server.Address("/missing.xml")), TourType::Online, true);
    EXPECT_NE(Message().find("stays open"), std::string::npos);
    Click("OK");
    EXPECT_TRUE(StateManager::IsMenu());
    Escape();
    EXPECT_TRUE(Shows("b"));

    session.clicks.clear();
    // With a readable file both things do happen, the quiz once. This shows that the silence above
    // was due to the failure.
    server.Serve("/pano.xml", {tourXml});
    EXPECT_TRUE(Begins([&] { Session().RestartTour(); }, "a"));
    EXPECT_EQ(quiz.given, 1);
    EXPECT_NE(session.clicks.find("RestartTour"), std::string::npos) << session.clicks;
}

TEST_F(PlayerTest, VisitorsStayWhereTheyAreWhenAMarkOrAScriptLeadsToNoTour) {
    Path folder = StorageManager::internalStoragePath + "small";
    // Three kinds of files: one cut off, one whose pictures are missing from its folder, and one
    // that works because it names its picture one folder up.
    WriteFile(folder / "broken.xml", tourXml.substr(0, 60));
    WriteFile(folder / "dark/pano.xml", tourXml);
    WriteFile(folder / "beside/pano.xml", Replace(tourXml, "face.png", "../face.png"));
    std::string mistakes;
    Subscription listening = EventManager::onAuthorError.Add([&](auto& text) { mistakes += text + "\n"; });
    Start("small/pano.xml");
    ASSERT_TRUE(Shows("a"));
    Session().OpenPanorama("b");
    ASSERT_TRUE(Shows("b"));

    Object& mark = Object::Create("Mark");
    // The id is what lets a message to the author name the mark that leads nowhere.
    VRScript::SetElementId(mark, "door", "Hotspot");
    // The two ways to another tour. The script names a file relative to the open tour; the mark
    // gets a full address.
    auto byScript = [&](const std::string& file) {
        VRScript::ExecuteCommands(mark.Get<ElementControl>(), fmt::format("startTour({})", file));
    };
    auto byMark = [&](const std::string& file) {
        auto& link = mark.GetOrAdd<HotspotVR>();
        link.hotspotId = "door";
        link.OpenTour(Address::OfTour("file://" + (folder / file).string()), {});
    };
    for (auto& [file, reason] : {std::pair("missing.xml", "File not found"),
                                 {"broken.xml", "damaged"},
                                 {"dark/pano.xml", "Its pictures are not where they should be"}})
        for (auto& follow : {std::function<void(const std::string&)>(byScript), {byMark}}) {
            // Emptied on each pass so that the check for "door" can't be met by an earlier
            // message. Visitors get the reason without the folder on the device; the mark's id
            // goes to the author.
            mistakes.clear();
            follow(file);
            std::string message = Message();
            EXPECT_NE(message.find(reason), message.npos) << message;
            EXPECT_EQ(message.find(folder.string()), message.npos) << message;
            EXPECT_NE(mistakes.find("door"), mistakes.npos) << mistakes;
            Click("OK");
            EXPECT_TRUE(Shows("b"));
        }
    // The counterpart that works: the file is found relative to the open tour's folder and begins
    // at its first node, a.
    byScript("beside/pano.xml");
    EXPECT_TRUE(Shows("a"));
    EXPECT_TRUE(TourState::currentTourXml.ends_with("small/beside/pano.xml")) << TourState::currentTourXml;
}

TEST_F(PlayerTest, ALessonGoesOnWhereItsTourIsRenewedBehindTheMenu) {
    int over = 0;
    Subscription counting = QuizManager::onLessonOver.Add([&] { over++; });
    Start("small/pano.xml");
    ASSERT_TRUE(Shows("a"));
    Session().OpenPanorama("b");
    ASSERT_TRUE(Shows("b"));
    // Counting starts anew here, so that whatever the first start caused is left out.
    over = 0;
    const Path newer = StorageManager::internalStoragePath + "small/newer.xml";
    WriteFile(newer, tourXml);
    Session().ShowMenu(true);
    // The new version is only noted while the menu is shown. It is loaded when the menu closes,
    // and at node b, where the visitor was. The lesson goes on, as the count of 0 shows.
    Session().OpenNewVersion("file://" + newer.string());
    EXPECT_TRUE(Begins([this] { Session().HideMenu(); }, "b"));
    EXPECT_EQ(TourState::currentTourXml, "file://" + newer.string());
    EXPECT_EQ(over, 0);
    Session().ShowMenu(true);
    EXPECT_TRUE(
        Begins([this] { Session().StartTour(Address::OfTour("small/pano.xml"), TourType::Storage, true); }, "a"));
    EXPECT_EQ(over, 1) << "the visitor has chosen another tour";
}

TEST_F(PlayerTest, ALinkedTourIsFetchedOnce) {
    // The linked tour starts at b, so showing b tells it apart from the tour that links to it.
    server.Serve("/away.xml", {Replace(tourXml, "start='a'", "start='b'")});
    std::string mark = fmt::format("<hotspots><hotspot id='door' url='{}'/></hotspots>", server.Address("/away.xml"));
    WriteFile(StorageManager::internalStoragePath + "small/pano.xml",
              Replace(tourXml, "<panorama id='a'>", "<panorama id='a'>" + mark));
    Start("small/pano.xml");
    ASSERT_TRUE(Shows("a"));
    NodeObjects::All<HotspotVR>().front()->MyClick();
    ASSERT_TRUE(Shows("b"));
    EXPECT_EQ(TourState::currentTourXml, server.Address("/away.xml"));
    // Checking whether the linked tour can be opened and opening it have to share one download.
    EXPECT_EQ(std::ranges::count(server.Requests(), "/away.xml", &WebServer::Request::target), 1);
}

TEST_F(PlayerTest, AServerThatHangsIsLeftByEscapeOrByAnotherTour) {
    server.Hang("/slow.xml");
    // Answers after a short delay, late enough for another tour to be started in the meantime. It
    // would start at b, so it could not be mistaken for the other.
    server.Serve("/late.xml", {.body = Replace(tourXml, "start='a'", "start='b'"), .delay = 0.05});
    Start(server.Address("/slow.xml"));
    Escape();
    EXPECT_TRUE(StateManager::IsMenu());

    int opened = 0;
    Subscription counting = EventManager::onTourConfigLoaded.Add([&](auto&, auto&) { opened++; });
    Session().StartTour(Address::OfTour(server.Address("/late.xml")), TourType::Online, true);
    // One step lets the request set out before the next tour is chosen.
    world.Step();
    Session().StartTour(Address::OfTour("small/pano.xml"), TourType::Storage, true);
    EXPECT_TRUE(Shows("a"));
    // Only the second tour may be counted. Ten seconds are far more than the delay, so an answer
    // that was still accepted would show up.
    EXPECT_FALSE(world.StepUntil([&] { return opened > 1; }, 10));
}

TEST_F(PlayerTest, ASlowTourIsToldOfUntilTheVisitorGoesOnInTheOpenOne) {
    server.Hang("/slow.xml");
    Start("small/pano.xml");
    ASSERT_TRUE(Shows("a"));
    Session().ShowMenu(true);
    Session().StartTour(Address::OfTour(server.Address("/slow.xml")), TourType::Online, true);
    // Asks whether the notice has any label at the moment; the same question is used for both ways
    // of leaving the slow tour.
    auto told = [] { return !ViewMessage::The().GetObject().GetAllBelow<Label>(false).empty(); };
    // Nothing is said right away, so that tours that come quickly cause no flicker. After 8
    // seconds the notice has to be there.
    EXPECT_FALSE(told());
    world.Run(8);
    EXPECT_TRUE(told());
    Escape();
    EXPECT_TRUE(Shows("a"));
    // The notice needs a moment to disappear, here and after the node has changed below.
    world.Run(0.5);
    EXPECT_FALSE(told());

    // Reached from within a tour, the notice comes within 2 seconds. Going on to another node of
    // the open tour gives up the slow one.
    Session().OpenLinkedTour(Address::OfTour(server.Address("/slow.xml")), {}, {});
    world.Run(2);
    EXPECT_TRUE(told());
    Session().OpenPanorama("b");
    EXPECT_TRUE(Shows("b"));
    world.Run(0.5);
    EXPECT_FALSE(told());
}

TEST_F(PlayerTest, EscapePutsTheLensAwayAndOpensTheMenuOnlyThen) {
    Start("small/pano.xml");
    ASSERT_TRUE(Shows("a"));
    MagnifyingGlass::The().Activate();
    world.Run(0.5);
    Escape();
    world.Run(0.5);
    // The first Escape may do one thing only: put the lens away. The dialog is left to the second.
    EXPECT_FALSE(MagnifyingGlass::The().IsActive() || DialogManager::IsDialogOpen("TourDialog"));
    Escape();
    EXPECT_TRUE(DialogManager::IsDialogOpen("TourDialog"));
}

TEST_F(PlayerTest, EscapeLeavesWhatTabHasSelectedAndOpensTheMenuOnlyThen) {
    Start("small/pano.xml");
    ASSERT_TRUE(Shows("a"));
    // Presses and releases a key and reports whether the tour's menu is open afterwards. The
    // results can therefore be read as a sequence of presses.
    auto hit = [this](Key key) {
        world.input.Press(key);
        world.Step();
        world.input.Release(key);
        world.Run(0.5);
        return DialogManager::IsDialogOpen("TourDialog");
    };
    hit(Key::Tab);
    ASSERT_TRUE(pointers.Selected());
    // Back and Escape differ while something is selected. Back ignores the selection and opens and
    // closes the menu directly; Escape uses its first press to drop the selection.
    EXPECT_TRUE(hit(Key::Back)) << "whoever has no keyboard needs one press";
    EXPECT_FALSE(hit(Key::Back));
    EXPECT_TRUE(pointers.Selected());
    // The key is hit on the left of the operator, so the selection is looked at afterwards.
    EXPECT_FALSE(hit(Key::Escape) || pointers.Selected());
    EXPECT_TRUE(hit(Key::Escape));
    EXPECT_FALSE(hit(Key::Escape) || pointers.Selected());

    hit(Key::Tab);
    ASSERT_TRUE(pointers.Selected());
    struct Locked : GuidedSession {
        SessionStatus Status() const override { return {.available = true, .joined = true, .locked = true}; }
    } locked;
    // Plugged in only after Tab has selected something. A locked visitor can still drop a
    // selection with Escape, but gets no menu.
    locked.PlugIn();
    EXPECT_FALSE(hit(Key::Escape) || pointers.Selected());
}

TEST_F(PlayerTest, WithoutAMenuATourThatFailsCanBeTriedAgain) {
    Customization::Get().appSettings.menuEnabled = false;
    Start({});
    // No tour is open and there is no menu to fall back on, so the message itself has to offer
    // another try and keep the wanted node b.
    Session().StartTour(Address::OfTour(server.Address("/later.xml")), TourType::Online, true, "b");
    EXPECT_NE(Message().find("try again later"), std::string::npos);
    server.Serve("/later.xml", {tourXml});
    Click("Try again");
    EXPECT_TRUE(Shows("b")) << "the place that was wanted";

    Session().StartTour(Address::OfTour(server.Address("/never.xml")), TourType::Online, true);
    EXPECT_NE(Message().find("stays open"), std::string::npos);
    // A tour led by the guide replaces the message about the failed one. Nobody has pressed a
    // button, so it has to disappear by itself.
    Session().StartTourFromSession(Address::OfTour("small/pano.xml"), TourType::Storage, true);
    EXPECT_FALSE(ErrorManager::The().IsShowing()) << "a guide has led on";
    EXPECT_TRUE(Shows("a"));
    EXPECT_TRUE(world.Logged("404"));
}

TEST_F(PlayerTest, ANodeThatLeadsOnToOneThatFailsDoesSoOnceAndEscapeClosesWhatIsOpenFirst) {
    // Node a leads to c in two ways, by a script after 2 seconds and by a hotspot with a timer.
    // The picture of c does not exist, so both must fail.
    std::string own =
        "<userdata title='A'><custompropertyvalue variablename='lumo_n_onstart' value='wait(2);goto(c)'/></userdata>"
        "<hotspots><hotspot id='note' description='Words'/><hotspot id='on_timer3' url='{c}'/></hotspots>";
    std::string xml = Replace(tourXml, "<panorama id='a'>", "<panorama id='a'>" + own);
    xml = Replace(xml, "</tour>", "<panorama id='c'><input tilesize='8' tile0url='gone.png'/></panorama></tour>");
    WriteFile(StorageManager::internalStoragePath + "small/pano.xml", xml);
    int failures = 0;
    Subscription counting = EventManager::onTourNodeFailed.Add([&](auto&, auto&) { failures++; });
    Start("storage://small/pano.xml");
    Click("Stay here");
    ASSERT_TRUE(Shows("a"));
    // Long enough for both ways to be tried again. After the visitor has chosen to stay, the count
    // has to remain at 1, or the message would keep coming back.
    world.Run(10);
    EXPECT_EQ(failures, 1);
    EXPECT_TRUE(world.Logged("No picture of node c"));

    HotspotVR& note = *NodeObjects::All<HotspotVR>().front();
    note.MyClick();
    // The hotspot was opened by the visitor and is in front, so Escape closes it and the menu
    // stays away.
    Escape();
    EXPECT_FALSE(note.IsOpen() || DialogManager::IsDialogOpen("TourDialog"));
}

TEST_F(PlayerTest, EscapeLeadsPastWhatATourOpensAgainAndClosesWhatItsVisitorHasOpened) {
    // Builds a hotspot that runs a script when it closes. The film opens the question in this way,
    // and the trap opens itself again.
    auto mark = [](const char* id, const char* atEnd) {
        return fmt::format("<hotspot id='{}' description='Words'><custompropertyvalue variablename='lumo_h_onclose' "
                           "value='{}'/></hotspot>",
                           id, atEnd);
    };
    std::string marks = "<hotspots>" + mark("film", "click(question)") + mark("question", "") +
                        mark("trap", "click(trap)") + "</hotspots>",
                xml = tourXml;
    // Both nodes get the same marks, so that one id exists twice in the tour.
    for (auto* place : {"<panorama id='a'>", "<panorama id='b'>"}) xml = Replace(xml, place, place + marks);
    WriteFile(StorageManager::internalStoragePath + "small/pano.xml", xml);
    Start("storage://small/pano.xml");
    ASSERT_TRUE(Shows("a"));
    // Writes what is open as text: each id followed by a space, then "menu". An empty text means
    // that nothing is open.
    auto open = [] {
        std::string ids;
        for (HotspotVR* mark : NodeObjects::All<HotspotVR>())
            if (mark->IsOpen()) ids += mark->hotspotId + " ";
        return ids + (DialogManager::IsDialogOpen("TourDialog") ? "menu" : "");
    };
    auto click = [&](std::string_view id) {
        for (HotspotVR* mark : NodeObjects::All<HotspotVR>())
            if (mark->hotspotId == id) mark->MyClick();
        world.Run(0.5);
    };
    click("film");
    auto escape = [&] {
        Escape();
        return open();
    };
    // Closing the film lets the tour open the question, and the next Escape closes that as well.
    // Only then do the menu's opening and closing follow.
    for (auto* left : {"question ", "", "menu", ""}) EXPECT_EQ(escape(), left);
    // Opened by the visitor twice in a row, the question must not be taken for something the tour
    // keeps bringing back; each time one Escape has to close it. The key pressed before it marks
    // the visitor's doing.
    for (int time = 0; time < 2; time++) {
        world.input.Press(Key::Enter);
        world.Step();
        world.input.Release(Key::Enter);
        click("question");
        EXPECT_EQ(escape(), "") << "it was opened with a key";
    }
    for (int time = 0; time < 2; time++) {
        // The pause sets this case apart: no key comes just before, but the question opens again
        // only after some time.
        world.Run(3);
        click("question");
        EXPECT_EQ(escape(), "") << "the tour shows it from time to time";
    }
    Session().OpenPanorama("b");
    ASSERT_TRUE(Shows("b"));
    click("question");
    EXPECT_EQ(escape(), "") << "it is another one with the same id";
    click("trap");
    // The trap is back as soon as it is closed. The second Escape therefore passes it by and opens
    // the menu over it, and the third closes the menu. Without this rule a visitor could never
    // leave such a node by the key.
    for (auto* left : {"trap ", "trap menu", "trap ", "trap menu"}) EXPECT_EQ(escape(), left);
}

TEST_F(PlayerTest, AnEditionStartsItsOwnTour) {
    Customization::Get().appSettings.autoStart = true;
    // Set for this run only, and Start gets no address: the tour has to come from the edition's
    // own settings.
    preferences.autoStartAddress.SetForThisRun("storage://small/pano.xml");
    Start({});
    EXPECT_TRUE(Shows("a"));
}

TEST_F(PlayerTest, AnEditionNamesItsOwnTourByTheFolder) {
    Customization::Get().appSettings.autoStart = true;
    // The folder alone is enough; the tour's usual file name has to be added to it.
    preferences.autoStartAddress.SetForThisRun("small");
    Start({});
    EXPECT_TRUE(Shows("a"));
}

TEST_F(PlayerTest, WithoutItsOwnTourAndWithoutAMenuAnEditionSaysSo) {
    Customization::Get().appSettings.autoStart = true;
    Customization::Get().appSettings.menuEnabled = false;
    preferences.autoStartAddress.SetForThisRun("gone/pano.xml");
    Start({});
    // With neither a tour nor a menu there is nowhere to go, so Escape must not close the message
    // or open a tour's dialog.
    Escape();
    EXPECT_TRUE(DialogManager::IsDialogOpen("TourNotFound"));
    EXPECT_FALSE(DialogManager::IsDialogOpen("TourDialog"));
}

} // namespace
} // namespace lumora
