#include "engine/base/Texts.h"
#include "engine/base/Workers.h"
#include "foundation/ports/Dialogs.h"
#include "foundation/ports/EventManager.h"
#include "media/films/PdfControlBar.h"
#include "media/films/SliderFillHandler.h"
#include "media/overlays/OverlayDocument.h"
#include "media/overlays/OverlayFilm.h"
#include "media/overlays/PdfDocument.h"
#include "state/tour/NodeObjects.h"
#include "support/Ears.h"
#include "support/Films.h"
#include "support/PlainTour.h"
#include "support/TestDisplay.h"
#include "support/WebServer.h"
#include "ui/InterfaceWorld.h"
#include "ui/headset/MagnifyingGlass.h"
#include "xr/devices/ControllerButtons.h"

#include <fstream>

namespace lumora {

namespace {

/// Two pages of this size; the first one is red, the second one empty.
std::string RedAndWhitePages(std::string_view size) {
    return fmt::format("%PDF-1.4\n1 0 obj<</Type/Catalog/Pages 2 0 R>>endobj\n"
                       "2 0 obj<</Type/Pages/Kids[3 0 R 4 0 R]/Count 2/MediaBox[0 0 {0}]>>endobj\n"
                       "3 0 obj<</Type/Page/Parent 2 0 R/Contents 5 0 R>>endobj\n"
                       "4 0 obj<</Type/Page/Parent 2 0 R>>endobj\n"
                       "5 0 obj<</Length {1}>>stream\n1 0 0 rg 0 0 {0} re f\nendstream endobj\n"
                       "trailer<</Root 1 0 R>>\n",
                       size, size.size() + 18);
}

struct OverlayDialogs : Dialogs {
    OverlayDialogs() { PlugIn(); }
    void ShowError(std::string_view message, std::string_view, float, std::function<void()>, std::function<void()>,
                   std::string_view) override {
        said += message;
    }
    std::string said;
};

struct OverlayDisplay {
    TestDisplay display;
};

struct MediaOverlayTest : OverlayDisplay, InterfaceWorld {
    using Values = std::initializer_list<std::pair<std::string, std::string>>;
    using Stand = MediaOverlay::Stand;

    MediaOverlayTest() { std::filesystem::copy(TestFilm(""), folder); }

    /// Opens a medium and waits until it is shown or has failed.
    Ref<MediaOverlay> Show(const std::string& file, Stand stand, Values values = {}) {
        Record options;
        options.Set("url", file);
        options.Set("fov", "50");
        for (auto& [key, value] : values) options.Set(key, value);
        bool answered = false;
        Subscription waiting = EventManager::onMediaShown.Add([&](Object&, bool) { answered = true; });
        Ref<MediaOverlay> overlay = MediaOverlay::Create(file, options, 2, stand);
        if (file.ends_with(".pdf"))
            OverlayDocument::AddTo(*overlay);
        else
            OverlayFilm::AddTo(*overlay);
        EXPECT_TRUE(StandUntil(world, [&] { return answered; }));
        world.Step(0);
        return overlay;
    }
    static VideoPlayer& PlayerOf(const Ref<MediaOverlay>& overlay) {
        return *overlay->GetObject().GetBelow<VideoPlayer>();
    }
    /// The colour that the left eye sees in this direction, from the viewer's position.
    glm::vec3 Seen(glm::vec3 direction) {
        Object& object = Object::Create("Eye");
        object.SetPosition(rig.rig->Position());
        object.SetRotation(LookRotation(direction));
        auto& camera = object.Add<Camera>();
        camera.mask = LayerBit(Layer::LeftEye);
        camera.target = std::make_shared<RenderTarget>(9, 9);
        camera.Render();
        Image picture = camera.target->Read();
        object.Destroy();
        return {picture.Pixel(4, 4)[0], picture.Pixel(4, 4)[1], picture.Pixel(4, 4)[2]};
    }

    PlainTour tour;
    const Path folder = TourState::loadingXmlPath.substr(std::string("file://").size());
    OverlayDialogs dialogs;
};

} // namespace

TEST_F(MediaOverlayTest, APinnedFilmIsHeardFromItsSideAsOneTurns) {
    Ears ears(world);
    auto film = Show("seconds.mp4", Stand::Pinned, {{"mode", "2"}});
    for (float yaw : {90, -90}) {
        rig.head->SetRotation(Euler(0, yaw, 0));
        ASSERT_TRUE(StandUntil(world, [&] { return HasReadAhead(PlayerOf(film)); }));
        glm::vec2 heard = ears.Hear(400);
        EXPECT_GT(yaw > 0 ? heard.x : heard.y, 0.05f + 2 * (yaw > 0 ? heard.y : heard.x)) << yaw;
    }
}

TEST_F(MediaOverlayTest, AFilmThatHasOnlySoundIsHeardWithItsBarAlone) {
    Ears ears(world);
    WriteFile(folder / "narration.mp4", Tones({440}, 2));
    auto film = Show("narration.mp4", Stand::Opened);
    ASSERT_TRUE(film) << dialogs.said;
    ASSERT_TRUE(StandUntil(world, [&] { return HasReadAhead(PlayerOf(film)); }));
    EXPECT_GT(ears.Loudness(440), 0.5f);
    EXPECT_LT(film->Plane().Size().y, 2);
    EXPECT_TRUE(film->BarPlace().GetObject().FindBelow("Bar")->ActiveInScene());
}

TEST_F(MediaOverlayTest, AFilmWhoseNextPartDoesNotComeShowsThatItWaits) {
    WebServer server;
    std::string content = *ReadFile(TestFilm("seconds.mp4"));
    server.Serve("/slow.mp4", {.body = content, .stallsAfter = content.size() / 2, .whole = true});
    auto film = Show(server.Address("/slow.mp4"), Stand::Opened);
    ASSERT_TRUE(film) << dialogs.said;
    auto waits = [&] { return film->GetObject().FindBelow("Waiting")->Active(); };
    EXPECT_FALSE(waits());
    for (int i = 0; i < 40; i++) world.Step(0.1);
    EXPECT_TRUE(waits() && PlayerOf(film).IsPlaying());
    PlayerOf(film).Pause();
    world.Run(0.1);
    EXPECT_FALSE(waits());
}

TEST_F(MediaOverlayTest, HoweverAFilmAllAroundEndsTheViewerIsBackAndTheNodesFilmsGoOn) {
    WriteFile(folder / "leaflet.pdf", RedAndWhitePages("612 792"));
    auto playing = Show("seconds.mp4", Stand::Pinned), waiting = Show("silent.mp4", Stand::Pinned, {{"loop", "-1"}});
    const std::pair<const char*, std::function<void(MediaOverlay&)>> ends[] = {
        {"closed", [](MediaOverlay& film) { film.Close(); }},
        {"with its node", [](MediaOverlay& film) { film.GetObject().Destroy(); }},
        {"by the menu", [](MediaOverlay&) { EventManager::onMenuShown(); }},
        {"by a document", [&](MediaOverlay& film) {
             bool told = false;
             Subscription listening = film.onClosed.Add([&] { told = true; });
             auto document = Show("leaflet.pdf", Stand::Opened);
             EXPECT_TRUE(told);
             EXPECT_EQ(rig.rig->Position().x, 0);
             EXPECT_FALSE(PlayerOf(playing).IsPlaying());
             document->Close();
         }}};
    for (auto& [how, end] : ends) {
        SCOPED_TRACE(how);
        auto film = Show("around.mp4", Stand::Opened, {{"id", "hall_360"}, {"fadeblack", "1"}});
        EXPECT_GT(rig.rig->Position().x, 1000);
        EXPECT_FALSE(PlayerOf(playing).IsPlaying());
        end(*film);
        world.Run(0.1);
        EXPECT_FALSE(film);
        EXPECT_EQ(rig.rig->Position().x, 0);
        EXPECT_FALSE(NodeState::mediaPlayingIsolated || NodeState::positionAway);
        EXPECT_TRUE(PlayerOf(playing).IsPlaying());
        EXPECT_FALSE(PlayerOf(waiting).IsPlaying());
    }
}

TEST_F(MediaOverlayTest, AFilmAllAroundIsLevelWhereverItsMarkStandsAndTurnedAsItsIdSays) {
    Record options;
    options.Set("url", "around.mp4");
    options.Set("id", "my_panel_360_pan90");
    Ref<MediaOverlay> film = MediaOverlay::Create("Film", options, 2, Stand::Opened);
    film->GetObject().SetRotation(Euler(-40, 200, 0));
    OverlayFilm::AddTo(*film);
    ASSERT_TRUE(StandUntil(world, [] { return NodeState::positionAway; }));
    EXPECT_LT(glm::distance(Seen({1, 0, 0}), glm::vec3(128, 128, 248)), 20);
}

TEST_F(MediaOverlayTest, WhatCannotBeShownIsNamedAndLeavesNothingBehind) {
    WriteFile(folder / "broken.pdf", "%PDF-1.4 and no more");
    WriteFile(folder / "text.mp4", "no film");
    std::string mistake;
    auto listening = EventManager::onAuthorError.Add([&](auto& text) { mistake = text; });
    for (std::string file : {"missing.mp4", "text.mp4", "missing.pdf", "broken.pdf"}) {
        EXPECT_FALSE(Show(file, Stand::Opened, {{"fadeblack", "1"}, {"id", "P"}})) << file;
        EXPECT_NE(mistake.find("\"P\" (" + file + ") is left out: "), mistake.npos) << mistake;
        EXPECT_TRUE(world.Logged(file));
        EXPECT_NE(dialogs.said.find(file), std::string::npos) << dialogs.said;
        EXPECT_FALSE(NodeState::mediaPlayingIsolated) << file;
    }
}

TEST_F(MediaOverlayTest, ADamagedDocumentStaysOpenAtThePageThatCouldBeRead) {
    WriteFile(folder / "torn.pdf", Replace(RedAndWhitePages("612 792"), "4 0 R]", "9 0 R]"));
    auto document = Show("torn.pdf", Stand::Opened);
    document->GetObject().GetBelow<PdfControlBar>()->NextPage();
    ASSERT_TRUE(StandUntil(world, [&] { return !dialogs.said.empty(); }));
    EXPECT_TRUE(world.Logged("torn.pdf"));
    world.Step();
    EXPECT_TRUE(document);
}

TEST_F(MediaOverlayTest, ADocumentOnTheDiskMayBeLargerThanTheMemory) {
    std::string pages = RedAndWhitePages("612 792");
    pages.replace(pages.find("trailer"), pages.npos, "0 "); // the reader passes over the zeros that follow a word
    WriteFile(folder / "large.pdf", pages);
    constexpr int64_t size = int64_t(5) << 30; // nearly all of it is a hole, and takes no room
    resize_file(folder / "large.pdf", size);
    std::string table = "xref\n0 6\n0000000000 65535 f \n";
    for (int object = 1; object <= 5; object++)
        table += fmt::format("{:010} 00000 n \n", pages.find(fmt::format("{} 0 obj", object)));
    std::ofstream(folder / "large.pdf", std::ios::app) << table << "trailer<</Size 6/Root 1 0 R>>\nstartxref\n"
                                                       << size << "\n%%EOF\n";
    EXPECT_TRUE(Show("large.pdf", Stand::Opened));
    EXPECT_EQ(dialogs.said, "");
}

TEST_F(MediaOverlayTest, UnderTheMagnifierAPageIsDrawnAsFineAsItIsShownThere) {
    MagnifyingGlass::Build(rig);
    // One half of the page is red.
    WriteFile(folder / "leaflet.pdf", Replace(RedAndWhitePages("600 800"), "0 0 600 800 re", "0 0 300 800 re"));
    auto document = Show("leaflet.pdf", Stand::Opened);
    Object& page = *document->Plane().GetObject().Child("Page");
    glm::vec2 middle = page.ToWorld({page.Get<Rectangle>()->Local().Centre(), 0});
    world.input.MoveMouse(middle - glm::vec2(0.075f * float(Display::Size().y), 0));
    Press(Key::M);
    ASSERT_TRUE(StandUntil(world, [&] { return page.Child("Detail"); }));
    world.Run(0.5);
    const Rectangle& detail = *page.Child("Detail")->Get<Rectangle>();
    float pixels = float(detail.Get<Picture>()->GetTexture()->Width()) / detail.Size().x;
    EXPECT_NEAR(pixels * 256 / MagnifyingGlass::The().CurrentMagnification(), 512, 5);

    world.Step();
    Image seen = Display::Capture();
    for (int aside : {-4, 4}) {
        glm::ivec2 place = glm::ivec2(middle) + glm::ivec2(aside, 40);
        EXPECT_EQ(seen.Pixel(place.x, place.y)[1] < 30, aside < 0);
        EXPECT_GT(seen.Pixel(place.x, place.y)[0], 220);
    }
}

TEST_F(MediaOverlayTest, AFilmAndItsBarFitIntoEveryWindowAndCanBeRead) {
    auto film = Show("seconds.mp4", Stand::Opened, {{"description", std::string(60, 'w')}});
    for (glm::vec2 size : {glm::vec2(1080, 1920), {800, 600}, {1280, 720}}) {
        Display::Resize(int(size.x), int(size.y));
        world.Run(0.1);
        for (Rectangle* part : film->BarPlace().GetObject().GetAllBelow<Rectangle>())
            for (glm::vec2 corner : part->WorldCorners())
                EXPECT_EQ(corner, glm::clamp(corner, {0, 0}, size)) << part->GetObject().Name();
        EXPECT_GE(film->GetObject().GetBelow<Canvas>()->UnitScale(), 1) << size.x;
    }
}

TEST_F(MediaOverlayTest, ALongTextBelowAFilmCanBeReadToItsEnd) {
    std::string lines;
    for (int line = 0; line < 12; line++) lines += "The keeper lit the lamp.\n";
    auto film = Show("seconds.mp4", Stand::Opened, {{"description", lines}});
    auto& text = *film->BarPlace().GetObject().GetBelow<ScrollView>();
    float window = text.Get<Rectangle>()->Size().y;
    EXPECT_NEAR(window, 3 * Look::text.lineHeight, 1);
    EXPECT_GT(text.HiddenSize().y, 2 * window);
    world.input.MoveMouse(text.GetObject().Position());
    for (int turn = 0; turn < 30; turn++) world.input.Wheel(-1), world.Run(0.1);
    EXPECT_NEAR(text.Normalised().y, 0, 0.01);
    EXPECT_TRUE(film) << "who reads closes nothing";
}

TEST_F(MediaOverlayTest, SpacePausesTheFilmAndArrowsTurnThePagesThatAreShownAlone) {
    auto pinned = Show("seconds.mp4", Stand::Pinned), film = Show("seconds.mp4", Stand::Opened);
    for (bool playing : {false, true}) {
        Press(Key::Space);
        EXPECT_EQ(PlayerOf(film).IsPlaying(), playing);
        EXPECT_EQ(session.clicks.back().method, playing ? "Play" : "Pause");
    }
    film->Close();
    world.Run(0.1);
    Press(Key::Space);
    EXPECT_TRUE(PlayerOf(pinned).IsPlaying());

    WriteFile(folder / "leaflet.pdf", RedAndWhitePages("612 792"));
    auto document = Show("leaflet.pdf", Stand::Opened);
    Object& bar = document->GetObject().GetBelow<PdfControlBar>()->GetObject();
    auto shows = [&](const char* page) {
        return StandUntil(world, [&] { return bar.FindBelow("Page")->Get<Label>()->Text() == page; });
    };
    for (bool selected : {false, true}) {
        pointers.Select(selected ? bar.FindBelow("Close") : nullptr);
        Press(Key::Right);
        EXPECT_TRUE(shows("2/2")) << selected;
        Press(Key::Left);
        EXPECT_TRUE(shows("1/2")) << selected;
    }
}

TEST_F(MediaOverlayTest, EachClickTurnsAPageThoughTheOneBeforeIsStillBeingDrawn) {
    std::string pages = Replace(RedAndWhitePages("612 792"), "4 0 R]", "4 0 R 3 0 R 4 0 R]");
    WriteFile(folder / "leaflet.pdf", Replace(pages, "/Count 2", "/Count 4"));
    auto document = Show("leaflet.pdf", Stand::Opened);
    Object& bar = document->GetObject().GetBelow<PdfControlBar>()->GetObject();
    auto shows = [&](const char* page) {
        return StandUntil(world, [&] { return bar.FindBelow("Page")->Get<Label>()->Text() == page; });
    };
    auto clickThrice = [&](const char* button) {
        for (int click = 0; click < 3; click++) {
            Click(*bar.FindBelow(button));
            world.Run(0.25);
        }
    };
    clickThrice("NextPage");
    EXPECT_TRUE(shows("4/4"));
    clickThrice("PreviousPage");
    EXPECT_TRUE(shows("1/4"));
}

TEST_F(MediaOverlayTest, WhoeverBeginsToWatchADeviceSeesItsPageAndTheTimeOfItsFilms) {
    auto film = Show("seconds.mp4", Stand::Pinned, {{"clickmode", "1"}});
    film->Click();
    PlayerOf(film).Pause();
    PlayerOf(film).Seek(2);
    std::string state = film->GetState();
    film->Click();
    PlayerOf(film).Play();
    PlayerOf(film).Seek(0);
    film->SetState(state);
    EXPECT_FALSE(PlayerOf(film).IsPlaying());
    EXPECT_EQ(PlayerOf(film).CurrentTime(), 2);
    EXPECT_EQ(film->GetState(), state);

    WriteFile(folder / "leaflet.pdf", RedAndWhitePages("612 792"));
    std::string secondPage;
    for (bool watching : {false, true}) {
        Record options;
        options.Set("url", "leaflet.pdf");
        auto& overlay = MediaOverlay::Create("leaflet", options, 2, Stand::Opened);
        auto& document = OverlayDocument::AddTo(overlay);
        if (watching) overlay.SetState(secondPage); // it comes before the document
        Label& page = *overlay.GetObject().GetBelow<PdfControlBar>()->GetObject().FindBelow("Page")->Get<Label>();
        ASSERT_TRUE(StandUntil(world, [&] { return page.Text() == (watching ? "2/2" : "1/2"); }));
        document.ShowPage(1);
        secondPage = overlay.GetState();
        overlay.Close();
    }
}

TEST_F(MediaOverlayTest, AFilmWhoseStateWasTakenInTheMenuGoesOnAfterItOnlyIfItHadPlayed) {
    auto film = Show("seconds.mp4", Stand::Pinned);
    for (bool plays : {true, false}) {
        plays ? PlayerOf(film).Play() : PlayerOf(film).Pause();
        StateManager::appState = AppState::Menu;
        world.Step();
        film->SetState(film->GetState());
        world.Step();
        EXPECT_FALSE(PlayerOf(film).IsPlaying());
        StateManager::appState = AppState::Tour;
        world.Step();
        EXPECT_EQ(PlayerOf(film).IsPlaying(), plays);
    }
}

TEST_F(MediaOverlayTest, AFilmThatIsSetToATimeIsSeenThereAndBehindItsPosterOnlyWhereItWaitsForAClick) {
    WriteFile(folder / "poster.png", EncodePng(Image(8, 8)));
    for (std::string mode : {"2", "4"}) {
        auto film = Show("seconds.mp4", Stand::Pinned, {{"loop", "-1"}, {"clickmode", mode}, {"poster", "poster.png"}});
        for (int seconds : {2, 0}) {
            film->SetState(fmt::format(R"({{"popped": false, "playing": false, "seconds": {}}})", seconds));
            ASSERT_TRUE(StandUntil(world, [&] { return PlayerOf(film).ShownTime().has_value(); }));
            world.Step(0);
            EXPECT_EQ(film->GetObject().FindBelow("Poster")->Active(), mode == "4" || seconds == 0) << mode << seconds;
        }
    }
}

TEST_F(MediaOverlayTest, WhatComesForwardIsUprightAlsoForWhoeverLooksSteeplyDown) {
    auto film = Show("seconds.mp4", Stand::Pinned, {{"clickmode", "4"}});
    rig.head->SetRotation(Euler(65, 0, 0));
    film->GetObject().SetRotation(Euler(50, 25, 0));
    film->Click();
    world.Run(1);
    EXPECT_NEAR(glm::dot(film->GetObject().FindBelow("Plane")->Right(), rig.head->Up()), 0, 1e-3);
}

TEST_F(MediaOverlayTest, EscapeSendsAPoppedOutMediumBackToItsPlace) {
    auto film = Show("seconds.mp4", Stand::Pinned, {{"clickmode", "1"}});
    NodeObjects::Place(film->GetObject());
    EXPECT_FALSE(MediaOverlay::DismissForemost());
    film->Click();
    EXPECT_TRUE(MediaOverlay::DismissForemost());
    EXPECT_FALSE(MediaOverlay::DismissForemost());
    EXPECT_EQ(session.clicks.at(0).method, "ButtonClick") << "on all devices";
}

TEST_F(MediaOverlayTest, AFilmPlaysAsOftenAsItShouldAndThenCloses) {
    auto film = Show("corners.mp4", Stand::Opened, {{"loop", "3"}, {"fadeblack", "1"}});
    int plays = 0;
    Subscription counting = PlayerOf(film).onFinished.Add([&] { plays++; });
    Point(film->GetObject().GetBelow<SliderFillHandler>()->GetObject()); // the film ends while the pointer is on it
    ASSERT_TRUE(world.StepUntil([&] { return !film; }, 600));
    EXPECT_EQ(plays, 3);
}

TEST_F(MediaOverlayTest, ScriptsOpenAndCloseAPinnedFilmAsClicksWouldButNeverTheOtherWay) {
    for (std::string mode : {"1", "2"}) {
        auto film = Show("seconds.mp4", Stand::Pinned, {{"loop", "-1"}, {"clickmode", mode}});
        for (bool open : {false, true, true, false, false}) {
            film->SetOpen(open);
            EXPECT_EQ(PlayerOf(film).IsPlaying(), open) << mode;
        }
    }
}

TEST_F(MediaOverlayTest, AClickBesideItClosesItOnTheOtherDevicesToo) {
    auto film = Show("seconds.mp4", Stand::Opened, {{"fadeblack", "1"}});
    world.Run(0.5);
    ClickAt({20, 300});
    EXPECT_FALSE(film);
    ASSERT_EQ(session.clicks.size(), 1);

    film = Show("seconds.mp4", Stand::Opened, {{"fadeblack", "1"}});
    EXPECT_TRUE(RecordedSession::Repeat(session.clicks[0]));
    EXPECT_FALSE(film);
    EXPECT_EQ(session.clicks.size(), 1);
}

TEST_F(MediaOverlayTest, InAHeadsetALookAwayClosesNothingAndALookAtAFilmThatAsksForItClicksOnce) {
    Use(Way::Gaze);
    Pose& head = *script->next.head;
    head.rotation = Euler(0, 150, 0);
    auto opened = Show("still.mp4", Stand::Opened, {{"fadeblack", "1"}, {"clickmode", "2"}});
    world.Run(GazeControl::timeout + 1);
    ASSERT_TRUE(opened);
    EXPECT_TRUE(PlayerOf(opened).IsPlaying());
    head.rotation = Euler(0, 0, 0);
    world.Run(GazeControl::timeout + 1);
    EXPECT_TRUE(PlayerOf(opened).IsPlaying()) << "it is watched, and not clicked";
    opened->Close();

    auto pinned = Show("still.mp4", Stand::Pinned, {{"id", "tv_ClickOnFocus"}, {"clickmode", "2"}, {"loop", "-1"}});
    pinned->GetObject().SetPosition(rig.head->Position());
    head.rotation = Euler(0, 0, 0);
    for (double seconds : {0.3, GazeControl::timeout + 0.5}) {
        world.Run(seconds);
        EXPECT_TRUE(PlayerOf(pinned).IsPlaying()) << seconds;
    }
}

TEST_F(MediaOverlayTest, OtherDevicesCommandAFilmAndItsDarkFadesWithoutStoppingAClick) {
    auto film = Show("seconds.mp4", Stand::Opened);
    for (auto [method, playing] : {std::pair("Pause", false), {"Play", true}, {"Stop", false}}) {
        EXPECT_TRUE(MethodTable::Call(film->GetObject(), "MediaOverlay", method));
        EXPECT_EQ(PlayerOf(film).IsPlaying(), playing) << method;
    }
    world.Run(0.5);
    film->Close();
    world.Run(0.1);
    EXPECT_GT(At("Afterglow/Backdrop").Get<CanvasGroup>()->alpha, 0.3f);
    EXPECT_TRUE(pointers.AllAt({20, 20}).empty());
    world.Run(0.5);
    EXPECT_FALSE(IsThere("Afterglow"));
    EXPECT_TRUE(session.clicks.empty());
}

TEST_F(MediaOverlayTest, AStoredTourPlaysItsOwnCopyOfAFilmOnTheWebAndASkinIdSaysThatItIsAllAround) {
    Customization::Get().appSettings.overrideVideosFromStorage = true;
    EXPECT_TRUE(Show("http://127.0.0.1:1/films/around.mp4?size=large", Stand::Opened, {{"skin_id", "ht_video_360"}}));
    EXPECT_TRUE(NodeState::positionAway);
}

TEST_F(MediaOverlayTest, WhatIsOpenGoesIntoTheHeadsetAndBackWithItsViewer) {
    WriteFile(folder / "leaflet.pdf", RedAndWhitePages("612 792"));
    auto closeOf = [](const Ref<MediaOverlay>& overlay) { return overlay->GetObject().FindBelow("Close"); };
    for (std::string file : {"seconds.mp4", "leaflet.pdf", "around.mp4"}) {
        SCOPED_TRACE(file);
        bool around = file == "around.mp4";
        auto overlay = Show(file, Stand::Opened, {{"id", around ? "hall_360" : "hall"}});
        rig.head->SetRotation(Euler(0, around ? 120 : 20, 0));
        glm::vec2 onScreen = pointers.MiddleOf(*closeOf(overlay)).value();
        Use(Way::Laser);
        ASSERT_TRUE(overlay);
        glm::vec3 ahead = overlay->Plane().GetObject().Position() - rig.head->Position();
        EXPECT_GT(glm::dot(Normalised(ahead), rig.head->Forward()), 0.8f) << "in view";
        XRManager::The().StopXR();
        world.Run(0.3);
        way = Way::Mouse;
        EXPECT_LT(glm::distance(pointers.MiddleOf(*closeOf(overlay)).value(), onScreen), 1);
        Use(Way::Laser);
        Work(*closeOf(overlay));
        EXPECT_FALSE(overlay);
        XRManager::The().StopXR();
        world.Run(0.3);
    }
    EXPECT_FALSE(NodeState::mediaPlayingIsolated);
}

TEST_F(MediaOverlayTest, OneOfThoseLeftOpenComesBeforeTheEyesOfWhoeverPutsTheHeadsetOn) {
    WriteFile(folder / "leaflet.pdf", RedAndWhitePages("612 792"));
    Use(Way::Laser);
    auto first = Show("leaflet.pdf", Stand::Opened), last = Show("leaflet.pdf", Stand::Opened);
    for (auto& document : {first, last}) NodeObjects::Place(document->GetObject());
    last->GetObject().SetRotation(Euler(0, 120, 0));
    auto isAhead = [this](const Ref<MediaOverlay>& document) {
        glm::vec3 way = document->Plane().GetObject().Position() - rig.head->Position();
        return glm::dot(Normalised(way), rig.head->Forward()) > 0.9f;
    };
    for (bool sameReader : {true, false}) {
        SCOPED_TRACE(sameReader);
        script->next.head->rotation = Euler(0, sameReader ? 0 : -100, 0);
        ControllerButtons::headsetWornEvent();
        world.Run(0.1);
        EXPECT_EQ(isAhead(first), sameReader);
        EXPECT_EQ(isAhead(last), !sameReader);
    }
}

TEST_F(MediaOverlayTest, ADocumentBeginsWithThePageThatIsOpenOnAnotherDevice) {
    WriteFile(folder / "leaflet.pdf", RedAndWhitePages("612 792"));
    Record options;
    options.Set("url", "leaflet.pdf");
    for (auto [wanted, open] : {std::pair(1, 1), {7, 1}, {0, 0}}) {
        auto& overlay = MediaOverlay::Create("Leaflet", options, 2, Stand::Opened);
        auto& document = OverlayDocument::AddTo(overlay);
        document.ShowPage(wanted);
        Object& bar = overlay.GetObject().GetBelow<PdfControlBar>()->GetObject();
        auto shows = [&](int page) {
            std::string words = fmt::format("{}/2", page + 1);
            return StandUntil(world, [&] { return bar.Child("Page")->Get<Label>()->Text() == words; });
        };
        EXPECT_TRUE(shows(open)) << wanted;
        document.ShowPage(0);
        EXPECT_TRUE(shows(0));
        overlay.Close();
        world.Step();
    }
}

TEST_F(MediaOverlayTest, OfAFlatFilmForTwoEyesTheLeftOneSeesTheUpperHalf) {
    Show("around_tb.mp4", Stand::Pinned)->GetObject().SetLayer(Layer::LeftEye, true);
    world.Step(0);
    EXPECT_LT(glm::distance(Seen({0, 0, 1}), glm::vec3(128, 128, 248)), 20);
}

TEST(PdfDocument, EachHasItsOwnPagesAndAPageOfAKilometreIsNoLargerThanALetter) {
    PdfDocument letter(RedAndWhitePages("612 792")), huge(RedAndWhitePages("2834646 1417323"));
    Image red = letter.RenderPage(0).picture, white = huge.RenderPage(1).picture;
    EXPECT_NEAR(red.width / double(red.height), 612 / 792.0, 0.01);
    EXPECT_NEAR(white.width, red.height, 1);
    EXPECT_TRUE(Shows(red, {50, 50}, {255, 0, 0}));
    EXPECT_TRUE(Shows(white, {50, 50}, {255, 255, 255}));
    EXPECT_THROW(letter.RenderPage(2), std::runtime_error);
}

TEST(PdfDocument, OneThatTakesForeverToDrawIsGivenUpWhenNobodyWantsItAnyMore) {
    // Each form draws the previous one ten times.
    constexpr int firstForm = 5, lastForm = 16;
    std::string file = "%PDF-1.4\n1 0 obj<</Type/Catalog/Pages 2 0 R>>endobj\n"
                       "2 0 obj<</Type/Pages/Kids[3 0 R]/Count 1/MediaBox[0 0 600 800]>>endobj\n";
    auto draw = [](int form) { return fmt::format("/Resources<</XObject<</F {} 0 R>>>>", form); };
    file += fmt::format("3 0 obj<</Type/Page/Parent 2 0 R/Contents 4 0 R{}>>endobj\n", draw(lastForm));
    file += "4 0 obj<</Length 5>>stream\n/F Do\nendstream endobj\n";
    for (int form = firstForm; form <= lastForm; form++) {
        std::string content = form == firstForm ? "0 0 9 9 re f" : Join(std::vector<std::string>(10, "/F Do"), " ");
        file += fmt::format("{} 0 obj<</Type/XObject/Subtype/Form/BBox[0 0 600 800]{}/Length {}>>stream\n{}\n"
                            "endstream endobj\n",
                            form, draw(form - 1), content.size(), content);
    }
    PdfDocument endless(file + "trailer<</Root 1 0 R>>\n");
    auto drawing = Workers::Run([&](std::stop_token stop) { return endless.RenderPage(0, stop); });
    std::this_thread::sleep_for(std::chrono::seconds(1));
    RunPosted();
    EXPECT_FALSE(drawing.Ready());
    drawing = {};
    Workers::Drain();
}

TEST(PdfDocument, OneWithAPasswordIsNotCalledDamaged) {
    // No password fits the zeros.
    std::string none(64, '0'), lock = fmt::format("<</Filter/Standard/V 1/R 2/P -4/O<{}>/U<{}>>>", none, none);
    std::string file = RedAndWhitePages("600 800"), trailer = "trailer<<";
    auto reasonFor = [](const std::string& bytes) {
        try {
            PdfDocument(bytes).RenderPage(0);
        } catch (const std::exception& error) {
            return FailureOf(error);
        }
        return Failure();
    };
    EXPECT_EQ(reasonFor(Replace(file, trailer, trailer + "/ID[<00><00>]/Encrypt" + lock)), Failure::Kind::Password);
    EXPECT_EQ(reasonFor(file.substr(0, 9)), Failure::Kind::Damaged);
    EXPECT_EQ(reasonFor("<html>Log in first</html>"), Failure::Kind::UnknownKind);
}

TEST(PdfDocument, APageStandsUpright) {
    // Only the lower half of the page is red. The picture's bottom row is first.
    Image page = PdfDocument(Replace(RedAndWhitePages("600 800"), "600 800 re", "600 400 re")).RenderPage(0).picture;
    auto green = [&](int row) { return page.pixels[4 * size_t(row * page.width + 50) + 1]; };
    EXPECT_EQ(green(50), 0);
    EXPECT_EQ(green(page.height - 50), 255);
}

} // namespace lumora
