/*
 * Plays short films as panoramas and checks what is seen and heard, what happens at their end or
 * failure, and how scripts, languages and the control bar act on them. The fixture's Open writes a
 * node's values into a Record, resets the panorama, hands the film to the manager and waits until
 * it is shown or has failed. The tests then render a tiny view in some direction, or recognise the
 * current second of the film by its colour. Orders to leave the node end up in FilmNavigator, so
 * nothing is really opened. FilmLayout, FilmTime and the texts of FilmBar are also tested without
 * a film.
 */
#include "foundation/language/ProjectTranslation.h"
#include "foundation/ports/EventManager.h"
#include "media/films/FilmBar.h"
#include "media/films/FilmLayout.h"
#include "media/films/SkyboxVideoManager.h"
#include "media/overlays/MediaOverlay.h"
#include "media/sound/DirectionalAudio.h"
#include "scripts/VRScript.h"
#include "state/skin/SkinLoadState.h"
#include "state/tour/Navigator.h"
#include "state/tour/NodeObjects.h"
#include "support/Ears.h"
#include "support/Films.h"
#include "support/PlainTour.h"
#include "support/TestDisplay.h"
#include "support/WebServer.h"
#include "ui/InterfaceWorld.h"
#include "ui/canvases/PanelCanvas.h"
#include "ui/dialogs/ViewMessage.h"
#include "xr/devices/ControllerButtons.h"

namespace lumora {

namespace {

// Plugs itself in as the navigator and joins all orders in one text, so an empty text means that
// nobody was led away.
struct FilmNavigator : Navigator {
    FilmNavigator() { PlugIn(); }
    void OpenPanorama(std::string_view node, std::string_view, bool) override { orders += node; }
    void ShowMenu(bool) override { orders += "menu"; }
    std::string orders;
};

// A base class rather than a member of the fixture, because bases are built in the order they are
// listed: the display has to be there before InterfaceWorld.
struct PanoramaDisplay {
    TestDisplay display;
};

struct PanoramaFilmTest : PanoramaDisplay, InterfaceWorld {
    using Values = std::initializer_list<std::pair<std::string, std::string>>;

    PanoramaFilmTest() {
        Display::Resize(320, 180);
        SkinLoadState::ResetSkin();
        ViewMessage::Build();
        Object::Create("VRScript").Add<VRScript>();
        // Puts the test films into the tour's folder, so that nodes can name them without a path.
        // The scheme is cut off because the file system wants a plain path.
        std::filesystem::copy(TestFilm(""), TourState::loadingXmlPath.substr(std::string("file://").size()));
    }
    // Translations are shared by the whole program and would otherwise reach the next test.
    ~PanoramaFilmTest() override { ProjectTranslation::ResetTranslations(); }

    /// Opens a node and waits until its film is shown or has failed.
    void Open(const std::string& film, Values values = {}) {
        Record node;
        node.Set("input_video_url", film);
        // Callers leave out the common prefix: "endaction" becomes "input_video_endaction".
        for (auto& [key, value] : values) node.Set("input_video_" + key, value);
        EventManager::onResetPanorama();
        // These preferences hold for one panorama only, so they are set again after each reset and
        // before the film starts. A test that empties the list gets a node without them.
        for (auto* tag : tags) tag->SetFor(Scope::Pano, true);
        films.Init(film, node);
        Settle();
    }
    void Settle() {
        // A failed assertion leaves only this function, and the calling test goes on.
        ASSERT_TRUE(StandUntil(world, [&] { return player.ShownTime() || !player.IsOpen(); }));
    }
    // Looks through a temporary camera that sees one eye's layer only, and returns the middle
    // pixel of its 9 by 9 picture.
    glm::vec3 Seen(glm::vec3 direction, int eye = Layer::LeftEye) {
        Object& object = Object::Create("Eye");
        object.SetRotation(LookRotation(direction));
        auto& camera = object.Add<Camera>();
        camera.mask = LayerBit(eye);
        camera.target = std::make_shared<RenderTarget>(9, 9);
        camera.Render();
        Image picture = camera.target->Read();
        object.Destroy();
        return {picture.Pixel(4, 4)[0], picture.Pixel(4, 4)[1], picture.Pixel(4, 4)[2]};
    }
    /// The second of "seconds.mp4" that is visible; -1 without a film.
    int SecondSeen() {
        for (int second = 0; second < 4; second++)
            if (glm::distance(Seen({0, 0, 1}), glm::vec3(filmSeconds[second])) < 12) return second;
        return -1;
    }
    void Run(std::string_view script) {
        VRScript::ExecuteCommands(VRScript::globalControl.Get(), script);
        world.Run(0.1);
        // A script may have opened another film, which has to be shown before anything is checked.
        Settle();
    }

    const std::string bar = "PanoramaVideoControls/ControlPanel/Bar";
    PlainTour tour;
    FilmNavigator navigator;
    std::vector<TourPreference<bool>*> tags;
    SkyboxVideoManager& films = SkyboxVideoManager::Build();
    // Taken from films, so it has to stay declared after it.
    VideoPlayer& player = films.PanoMediaPlayer();
};

} // namespace

TEST(FilmLayout, TheFirstMarkInTheFilesOwnNameCounts) {
    using enum FilmLayout::Projection;
    // In "tour_180_cube.mp4" the 180 comes first and the cube is ignored. Marks in a folder name
    // or in the query, as in the last case, do not count.
    const std::pair<const char*, FilmLayout> cases[] = {{"tour_180_sbs.mp4", {HalfSphere, StereoPacking::LeftRight}},
                                                        {"tour_cube_tb.mp4", {Cube}},
                                                        {"tour_180_cube.mp4", {HalfSphere}},
                                                        {"A_TB.mp4", {Sphere, StereoPacking::TopBottom}},
                                                        {"https://host/my_cube/a.mp4?key=_lr", {Sphere}}};
    for (auto& [name, layout] : cases) EXPECT_EQ(FilmLayout::OfName(name), layout) << name;
}

TEST_F(PanoramaFilmTest, EveryLayoutShowsEachEyeWhatLiesInEachDirection) {
    for (std::string name : {"around", "around_cube", "around_eac", "around_tb", "around_180_sbs"}) {
        Open(name + ".mp4");
        bool half = name == "around_180_sbs", stereo = half || name == "around_tb";
        for (float yaw = 15; yaw < 360; yaw += 50)
            for (float pitch : {-65.0f, -20.0f, 25.0f, 60.0f}) {
                SCOPED_TRACE(fmt::format("{} {} {}", name, yaw, pitch));
                // The test picture encodes the direction as a colour: straight ahead, (0, 0, 1),
                // is (128, 128, 248). In stereo films the right eye gets the inverse, here (127,
                // 127, 7).
                glm::vec3 direction = Euler(pitch, yaw, 0) * glm::vec3(0, 0, 1), left = 128.0f + 120.0f * direction;
                glm::vec3 right = stereo ? 255.0f - left : left;
                // A half sphere has no picture behind the viewer, so both eyes see black there.
                if (half && direction.z < 0) left = right = glm::vec3(0);
                ASSERT_LT(glm::distance(Seen(direction), left), 10);
                ASSERT_LT(glm::distance(Seen(direction, Layer::RightEye), right), 10);
            }
    }
    EventManager::onGrayscaleChanged(true);
    // In this direction red would be about 182 and blue about 235, so equal values prove that the
    // colour is gone.
    glm::vec3 grey = Seen({0.5f, 0, 1});
    EXPECT_NEAR(grey.r, grey.b, 2);
}

TEST_F(PanoramaFilmTest, AfterABroadcastTheNextOneIsSeen) {
    Path list = TourState::loadingXmlPath.substr(std::string("file://").size()) + "list.m3u8";
    // A playlist without an end mark counts as a running broadcast.
    const std::string runs = "#EXTM3U\n#EXT-X-TARGETDURATION:1\n#EXTINF:4,\nseconds.ts\n";
    WriteFile(list, runs);
    Open("list.m3u8");
    // The end mark turns the broadcast into one that finishes after its four seconds.
    WriteFile(list, runs + "#EXT-X-ENDLIST\n");
    ASSERT_TRUE(world.StepUntil([&] { return !player.IsPlaying(); }, 1000));
    EXPECT_EQ(SecondSeen(), 3);
    // Without the mark it is a new broadcast at the same address. It has to start at second 0
    // instead of keeping the last picture of the old one.
    WriteFile(list, runs);
    Run("play(_videopanorama)");
    Watch(world, player, 0.3);
    EXPECT_EQ(SecondSeen(), 0);
}

TEST_F(PanoramaFilmTest, ItsEndDoesWhatThisNodeSays) {
    struct Case {
        const char *action, *orders;
        int secondSeen;
        bool toGallery = false;
    };
    // The film lasts four seconds, so half a second from 3.8 passes its end. A loop is then at
    // about 0.3, hence second 0. Without an exit the last picture, second 3, stays, and after an
    // exit no film is seen.
    for (Case one :
         {Case{"loop", "", 0}, {"{node7}", "node7", 3}, {"", "", 3}, {"exit", "", -1}, {"exit", "menu", -1, true}}) {
        Customization::Get().appSettings.videoExitToGallery = one.toGallery;
        Open("seconds.mp4", {{"endaction", one.action}});
        player.Seek(3.8);
        Watch(world, player, 0.5);
        // Taking the orders out leaves an empty text for the next case.
        EXPECT_EQ(std::exchange(navigator.orders, {}), one.orders) << one.action;
        EXPECT_EQ(SecondSeen(), one.secondSeen) << one.action;
        EXPECT_EQ(NodeState::filmCoversCube, one.secondSeen >= 0) << one.action;
    }
}

TEST_F(PanoramaFilmTest, ItsEndLeadsNobodyAwayFromWhatIsOpen) {
    Open("seconds.mp4", {{"endaction", "{node7}"}});
    auto& document = MediaOverlay::Create("Document", {}, 2, MediaOverlay::Stand::Opened);
    NodeObjects::Place(document.GetObject());
    // The end is passed while the document is open. The order is held back until the document has
    // been closed.
    player.Seek(3.8);
    Watch(world, player, 1);
    EXPECT_EQ(navigator.orders, "");
    document.Close();
    Watch(world, player, 1);
    EXPECT_EQ(navigator.orders, "node7");
}

TEST_F(PanoramaFilmTest, ThreeSourcesAreTriedAndThenTheUserIsTold) {
    WebServer server;
    // The first two sources fail, and the third is shown without any help from the user.
    Open("make", {{"url_count", "3"}, {"url_1", "missing.mp4"}, {"url_2", "seconds.mp4"}});
    EXPECT_EQ(SecondSeen(), 0);

    std::string mistakes;
    auto listening = EventManager::onAuthorError.Add([&](auto& text) { mistakes += text; });
    // The last source would play, but after the first one only three more are tried, so the film
    // fails. "missing.mp4" is a local name and does not appear among the server's requests.
    Open(server.Address("/1.mp4"), {{"url_count", "5"},
                                    {"url_1", "missing.mp4"},
                                    {"url_2", server.Address("/3.mp4")},
                                    {"url_3", Replace(server.Address("/4.mp4?key=secret"), "://", "://me:secret@")},
                                    {"url_4", "seconds.mp4"}});
    // A set, because a player may request the same file more than once.
    std::set<std::string> tried;
    for (auto& request : server.Requests()) tried.insert(request.target);
    EXPECT_EQ(tried, (std::set<std::string>{"/1.mp4", "/3.mp4", "/4.mp4?key=secret"}));
    EXPECT_FALSE(NodeState::filmCoversCube);
    EXPECT_TRUE(world.Logged("Error for"));
    EXPECT_TRUE(ViewMessage::The().GetObject().GetBelow<Label>(true)->Text().starts_with(
        "Error loading panorama video:\n\n4.mp4"));
    EXPECT_TRUE(mistakes.starts_with("The panorama film (" + server.Address("/4.mp4"))) << mistakes;
    // The word stands both in the query and in the password of the last address tried. Neither the
    // log nor the message to the author may repeat it.
    EXPECT_FALSE(world.Logged("secret") || mistakes.find("secret") != mistakes.npos);
}

TEST_F(PanoramaFilmTest, ItWaitsForTheSkinAndForTheMenuAndScriptsCommandIt) {
    Open("seconds.mp4", {{"startonload", "0"}});
    EXPECT_EQ(SecondSeen(), -1);
    films.PlayNow();
    // Half a second is played here, none in the menu and 0.7 after it. That makes 1.2, so second 1
    // is seen.
    Watch(world, player, 0.5);
    StateManager::appState = AppState::Menu;
    Watch(world, player, 1);
    EXPECT_EQ(SecondSeen(), 0);
    StateManager::appState = AppState::Tour;
    Watch(world, player, 0.7);
    EXPECT_EQ(SecondSeen(), 1);

    // The seek is relative and works while paused: from about 1.2 it leads to 2.2, hence second 2.
    Run("pause(_videopanorama);seek(_videopanorama,1)");
    Watch(world, player, 1);
    EXPECT_EQ(SecondSeen(), 2);
    // Changes to another file and starts it at 3.2.
    Run("play(_videopanorama,1,seconds.webm,3.2)");
    EXPECT_EQ(SecondSeen(), 3);
    EXPECT_TRUE(player.IsPlaying() && films.BaseFileName().ends_with("seconds.webm"));
}

TEST_F(PanoramaFilmTest, ItsTimeGoesOnInAnotherLanguageAndInNodesThatShareIt) {
    ProjectTranslation::ParseSkinTranslation(
        R"({"languages": ["de"], "projectLanguage": "en", "translations": {"seconds.mp4": ["seconds.webm"]}})");
    ProjectTranslation::tourLanguages["de"] = "Deutsch";
    // With this preference a film starts at the time the previous node's film had reached.
    tags = {&preferences.panoVideoSync};
    Open("seconds.mp4");
    Watch(world, player, 1.2);
    ProjectTranslation::SetLanguage("de");
    Settle();
    EXPECT_TRUE(films.BaseFileName().ends_with("seconds.webm"));
    EXPECT_EQ(SecondSeen(), 1);

    Open("silent.mp4");
    EXPECT_EQ(SecondSeen(), 1);
    // This film is too short for the shared time and starts at its beginning.
    Open("corners.mp4");
    EXPECT_LT(player.CurrentTime(), 0.1) << "it is shorter";
    Open("silent.mp4", {{"endaction", "{node7}"}});
    player.Seek(3.8);
    Watch(world, player, 0.5);
    Open("silent.mp4");
    EXPECT_EQ(SecondSeen(), 0) << "that one had ended";
    // Without the preference even the same film starts anew.
    tags.clear();
    Open("silent.mp4");
    Watch(world, player, 1.2);
    Open("silent.mp4");
    EXPECT_EQ(SecondSeen(), 0);
}

TEST_F(PanoramaFilmTest, OneThatFailsInALanguageComesBackWithTheNextOne) {
    ProjectTranslation::ParseSkinTranslation(
        R"({"languages": ["de"], "projectLanguage": "en", "translations": {"seconds.mp4": ["missing.mp4"]}})");
    ProjectTranslation::tourLanguages = {{"de", "Deutsch"}, {"en", "English"}};
    Open("seconds.mp4");
    // The failing language comes first, so that the second change has to bring the film back from
    // nothing.
    for (auto [language, second] : {std::pair("de", -1), {"en", 0}}) {
        ProjectTranslation::SetLanguage(language);
        Settle();
        EXPECT_EQ(SecondSeen(), second);
    }
    EXPECT_TRUE(world.Logged("Error for"));
}

TEST_F(PanoramaFilmTest, WhatIsMutedStaysSoUntilTheTourEnds) {
    Open("seconds.mp4");
    Run("mute(_videopanorama);setvolume(_videopanorama,0.5)");
    Open("seconds.mp4");
    EXPECT_TRUE(player.Sound().IsMuted(MuteReason::User));
    // The end of the tour takes back both the muting and the volume of 0.5 set by the script.
    EventManager::onResetTour();
    Open("seconds.mp4");
    EXPECT_FALSE(player.Sound().IsMuted(MuteReason::User));
    EXPECT_EQ(player.Sound().Volume(), 1);
}

struct PanoramaControlsTest : InEveryWay<PanoramaFilmTest> {};
// Only the ways that point at something; keys are left out.
INSTANTIATE_TEST_SUITE_P(, PanoramaControlsTest, testing::Values(Way::Mouse, Way::Touch, Way::Gaze, Way::Laser));

TEST_P(PanoramaControlsTest, PauseSeekAndMuteHereAndOnAnotherDevice) {
    tags = {&preferences.panoVideoControl};
    Open("silent.mp4", {{"endaction", "loop"}});
    // A press beside all controls opens the bar. With gaze it is there without one.
    if (way != Way::Gaze) ControllerButtons::emptyButtonPress();
    world.Run(0.6);
    // The press that opened the bar was recorded too and must not be repeated below.
    session.clicks.clear();

    Work(bar + "/Play");
    EXPECT_FALSE(player.IsPlaying());
    Work(bar + "/Sound");
    EXPECT_TRUE(player.Sound().IsMuted(MuteReason::User));
    // The bar is worked at its middle, which is second 2 of 4.
    Work(bar + "/Time");
    Settle();
    EXPECT_NEAR(player.CurrentTime(), 2, 0.1);
    EXPECT_EQ(TextAt(bar + "/Length"), "0:04");

    // Undoes all three actions, so that only the repeated clicks can bring their results back.
    player.Seek(0);
    player.Play();
    player.Sound().SetMuted(MuteReason::User, false);
    // The list is emptied before the loop, so a click that was sent back would show up in the last
    // check.
    for (auto& click : std::exchange(session.clicks, {})) EXPECT_TRUE(RecordedSession::Repeat(click));
    EXPECT_TRUE(!player.IsPlaying() && player.Sound().IsMuted(MuteReason::User));
    EXPECT_NEAR(player.CurrentTime(), 2, 0.1);
    EXPECT_TRUE(session.clicks.empty()) << "what is repeated is not sent back";
}

TEST_F(PanoramaFilmTest, ItsBarComesOnlyWhereTheNodeAllowsAndLeavesAfterThePointer) {
    Open("silent.mp4");
    ControllerButtons::emptyButtonPress();
    EXPECT_FALSE(IsThere(bar));

    tags = {&preferences.panoVideoControl};
    Open("silent.mp4", {{"endaction", "loop"}});
    ControllerButtons::emptyButtonPress();
    world.Run(0.6);
    Point(At(bar + "/Time"));
    // Longer than the bar stays by itself: the pointer resting on it keeps it open.
    world.Run(4);
    EXPECT_EQ(TextAt(bar + "/Time/Tip"), "0:02");
    world.input.MoveMouse({5, 170});
    // Once the pointer has left, the bar is still there after 2.9 seconds and gone after 3.7.
    world.Run(2.9);
    EXPECT_TRUE(IsThere(bar));
    world.Run(0.8);
    EXPECT_FALSE(IsThere(bar));

    // While the film is paused the bar stays, but not in front of what is opened.
    ControllerButtons::emptyButtonPress();
    player.Pause();
    world.Run(4);
    EXPECT_TRUE(IsThere(bar));
    auto& document = MediaOverlay::Create("Document", {}, 2, MediaOverlay::Stand::Opened);
    NodeObjects::Place(document.GetObject());
    world.Run(0.1);
    EXPECT_FALSE(IsThere(bar));
    document.Close();
    world.Run(0.1);
    EXPECT_TRUE(IsThere(bar));
}

TEST_F(PanoramaFilmTest, ItsBarOpensAtAClickOnAnotherDeviceThoughNobodyHasOpenedItHere) {
    tags = {&preferences.panoVideoControl};
    Open("silent.mp4");
    ControllerButtons::emptyButtonPress();
    ASSERT_EQ(session.clicks.size(), 1);
    // Removes the controls, so that the repeated click has to build them again.
    At("PanoramaVideoControls").Destroy();
    Open("silent.mp4");
    EXPECT_FALSE(IsThere(bar) && At(bar).ActiveInScene());
    EXPECT_TRUE(RecordedSession::Repeat(session.clicks[0]));
    EXPECT_TRUE(At(bar).ActiveInScene());
}

TEST_F(PanoramaFilmTest, ItIsSilentBehindAFilmThatIsHeardAlone) {
    Ears ears(world);
    Open("seconds.mp4", {{"endaction", "loop"}});
    // The first pass proves that the film can be heard at all, without which the silence in the
    // second would mean nothing.
    for (bool alone : {false, true}) {
        if (alone) DirectionalAudio::soloist = Object::Create("Film").Add<SoundSource>();
        // Waits for sound that has been read ahead, so that silence cannot come from a lack of
        // data.
        ASSERT_TRUE(StandUntil(world, [&] { return HasReadAhead(player); }));
        EXPECT_EQ(ears.Loudness(400) > 0.02f, !alone);
    }
}

TEST(FilmBar, TimesAreCutToWholeSeconds) {
    EXPECT_EQ(FilmTime(61.9, false), "1:01");
    // The flag pads the minutes to two digits. From an hour on they are padded behind the hours,
    // which are not: 3723 is 3600 + 2 * 60 + 3.
    EXPECT_EQ(FilmTime(123, true), "02:03");
    EXPECT_EQ(FilmTime(3723, true), "1:02:03");
}

TEST_F(PanoramaFilmTest, ALengthIsShownToTheNearestSecondAndReachedAtTheEnd) {
    FilmBar& shown = FilmBar::Build(PanelCanvas::Create("Film", 0), false);
    // 9.5 is cut to 0:09, but the length of 9.97 is rounded to 0:10. Cutting the time at the end
    // as well would leave it at 0:09, short of the length.
    for (auto [now, elapsed] : {std::pair(9.5, "0:09"), {9.97, "0:10"}}) {
        shown.Show({now, 9.97, true}, 0, false);
        EXPECT_EQ(TextAt("Film/Bar/Elapsed"), elapsed);
        EXPECT_EQ(TextAt("Film/Bar/Length"), "0:10");
    }
}

} // namespace lumora
