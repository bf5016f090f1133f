/*
 * Runs films inside a skin: each test dresses the world in a video element and a seek bar, lets
 * time pass, then checks the player's clock and the colours on the captured screen. WearFilm must
 * come before Player and Control, which look the element up by id at each call and so follow a
 * newly worn skin. Opening a file takes time, so tests call Settle or Watch before they judge a
 * picture. The film's seconds are told apart by the colours in filmSeconds and the poster by its
 * own, so one pixel shows which of them is visible.
 */
#include "media/sound/DirectionalAudio.h"
#include "skin/SkinWorld.h"
#include "skin/films/SkinElementVideo.h"
#include "support/Ears.h"
#include "support/Films.h"

namespace lumora {

namespace {

struct SkinFilmTest : SkinWorld {
    SkinFilmTest() {
        Display::Resize(320, 180);
        Path folder = TourState::loadingXmlPath.substr(std::string("file://").size());
        std::filesystem::copy(TestFilm(""), folder / "media");
        Image poster(8, 8);
        // Byte 2 of each group of four is blue, so the picture is opaque yellow, the same as
        // posterColour.
        for (size_t i = 0; i < poster.pixels.size(); i++) poster.pixels[i] = i % 4 == 2 ? 0 : 255;
        WriteFile(folder / "poster.png", EncodePng(poster));
    }

    /// The film is 640 by 360; below it is a seek bar of 640 by 40.
    void WearFilm(const std::string& properties) {
        Wear(Xml("film", "video", "<width>640</width><height>360</height><videotype>file</videotype>" + properties) +
             Xml("bar", "seekbar",
                 "<y>400</y><width>640</width><mediaelement>film</mediaelement><playheadenabled>1</playheadenabled>"
                 "<playbackprogresscolor>#ff00ff</playbackprogresscolor><playheadcolor>#00ffff</playheadcolor>"));
        world.Run(0.1);
    }
    // Looked up anew at each call, because a reference kept from before another WearFilm would
    // belong to the earlier skin.
    VideoPlayer& Player() { return *Element("film").Get<VideoPlayer>(); }
    ElementControl& Control() { return *Element("film").elementControl; }
    void Settle() {
        // Waiting ends when a picture is shown or the player is closed; without the second case a
        // file that can't be opened would wait in vain. A failed assertion leaves only this
        // helper, not the test that called it.
        ASSERT_TRUE(StandUntil(world, [&] { return Player().ShownTime() || !Player().IsOpen(); }));
    }
    /// A point of an element on the screen. `part` is relative to its width and height.
    glm::vec2 PlaceOn(std::string_view id, glm::vec2 part) {
        // Mixes two opposite corners, x and y each by its own share, which fits only elements that
        // are not rotated. {0.5, 0.7} is the middle of the width and seven tenths of the way from
        // corner 0 to corner 2.
        auto corners = Element(id).scaleTransform->WorldCorners();
        return glm::mix(glm::vec2(corners[0]), glm::vec2(corners[2]), part);
    }
    testing::AssertionResult Sees(std::string_view id, glm::vec2 part, glm::ivec3 colour) {
        Image seen;
        auto looking = World::Get().At(Stage::EndOfFrame, [&] { seen = Display::Capture(); });
        // A step of no length draws a frame and fires EndOfFrame while the film's time stays put,
        // so looking does not change what comes next.
        world.Step(0);
        return Shows(seen, PlaceOn(id, part), colour, 8);
    }
    static constexpr glm::vec2 upper{0.5f, 0.7f};
    static constexpr glm::ivec3 posterColour{255, 255, 0};
};

} // namespace

TEST(SkinFilm, PathsOfTheAuthorsMachineLeadIntoTheMediaFolder) {
    // Only the last name of an absolute path is kept, whichever way its slashes lean. The relative
    // path in the third case is left as it is.
    EXPECT_EQ(RemapAbsoluteToMediaFolder("C:\\clips\\intro.mp4"), "media/intro.mp4");
    EXPECT_EQ(RemapAbsoluteToMediaFolder("/sdcard/a/intro.mp4"), "media/intro.mp4");
    EXPECT_EQ(RemapAbsoluteToMediaFolder("a/b.mp4"), "a/b.mp4");
}

TEST_F(SkinFilmTest, ThePosterStandsBeforeAndAfterTheFilmAndInPlaceOfABrokenOne) {
    WearFilm("<fileorurl>/home/me/seconds.mp4</fileorurl><posterfile>poster.png</posterfile><action>"
             "<source>mediaended</source><type>triggerclick</type><actiontarget>bar</actiontarget></action>");
    // The poster arrives some frames after the skin, so its texture is awaited before any colour
    // is compared.
    ASSERT_TRUE(world.StepUntil(
        [&] { return Element("film").GetObject().FindBelow("Poster")->Get<Picture>()->GetTexture() != nullptr; }));
    EXPECT_FALSE(Player().IsOpen());
    EXPECT_TRUE(Sees("film", upper, posterColour));

    ClickAt(PlaceOn("film", upper));
    Watch(world, Player(), 0.2);
    EXPECT_TRUE(Sees("film", upper, filmSeconds[0]));
    EXPECT_TRUE(Element("film").active);
    ASSERT_EQ(session.clicks.size(), 1);
    // Paused first, so that only the repeated click can account for the film playing again.
    Player().Pause();
    EXPECT_TRUE(RecordedSession::Repeat(session.clicks[0]) && Player().IsPlaying()) << "as where users are led";
    session.clicks.clear();
    // This lands at the end of the film. The "mediaended" action then clicks the bar, and that
    // click must not be recorded.
    Control().SeekMedia(100);
    Watch(world, Player(), 0.2);
    EXPECT_TRUE(session.clicks.empty()) << "the film ends on each device";
    EXPECT_TRUE(Sees("film", upper, posterColour));
    EXPECT_FALSE(Element("film").active);

    // Settle returns here through its second case, as a missing file leaves the player closed.
    Element("film").SetValue("media/missing.mp4", "0");
    Settle();
    EXPECT_TRUE(Sees("film", upper, posterColour));
    ASSERT_EQ(mistakes.size(), 1);
    EXPECT_NE(mistakes[0].find("missing.mp4"), std::string::npos);
    world.Logged("missing.mp4");

    WriteFile(TourState::loadingXmlPath.substr(std::string("file://").size()) + "media/narration.mp4", Tones({440}, 2));
    Element("film").SetValue("media/narration.mp4", "0");
    Control().Play();
    // Sound alone gives no picture to wait for, so this asks for IsReady where other tests call
    // Settle.
    ASSERT_TRUE(StandUntil(world, [&] { return Player().IsReady(); }));
    world.Run(0.2);
    EXPECT_TRUE(Player().IsPlaying() && Sees("film", upper, posterColour)) << "it is heard";
}

TEST_F(SkinFilmTest, WhatIsAskedOfAHiddenFilmIsDoneWhenItIsShown) {
    std::vector<std::string> counted;
    auto counting = EventManager::onVideoEvent.Add([&](auto&, auto&, auto& what, float) { counted.push_back(what); });
    WearFilm("<visible>0</visible>");
    // The suffix starts the film at second 1. After about half a second of play it is still within
    // that second, hence filmSeconds[1] below.
    Element("film").SetValue("media/seconds.mp4?t=1");
    Control().Play();
    world.Run(0.2);
    EXPECT_FALSE(Player().IsOpen());
    EXPECT_EQ(Element("film").elementComponent->GetState(), "") << "it may play already where others are led";

    Element("film").SetVisible(true);
    world.Run(0.1);
    Watch(world, Player(), 0.5);
    EXPECT_TRUE(Sees("film", upper, filmSeconds[1]));
    Element("film").SetVisible(false);
    // Hidden time must not count: play goes on from about 1.5 and reaches about 2.3 after 0.8
    // more. Had these two seconds run too, the film would be past its third second.
    world.Run(2);
    Element("film").SetVisible(true);
    Watch(world, Player(), 0.8);
    EXPECT_TRUE(Sees("film", upper, filmSeconds[2]));
    EXPECT_EQ(counted, (std::vector<std::string>{"Open", "Close"}));
}

TEST_F(SkinFilmTest, BeginsByItselfOnceItsPlaceIsSeen) {
    for (bool heldBack : {false, true}) {
        // Set before the skin is worn, since a film with autoplay would otherwise start at once.
        // The two seconds in the dark must leave its time at 0.
        StateManager::fadeState = FadeState::Black;
        WearFilm("<fileorurl>media/seconds.mp4</fileorurl><autoplay>1</autoplay>");
        Settle();
        world.Run(2);
        EXPECT_EQ(Player().CurrentTime(), 0);
        if (heldBack) Control().Pause(); // as an action of the tour's beginning does
        StateManager::fadeState = FadeState::FadingFromBlack;
        Watch(world, Player(), 1.2);
        // With 1.2 seconds watched, the time passes 1 only if nothing paused the film. A pause
        // given before the picture fades in cancels the automatic start, and Play still works
        // afterwards.
        EXPECT_EQ(Player().CurrentTime() > 1, !heldBack);
        Control().Play();
        Watch(world, Player(), 0.5);
        EXPECT_GT(Player().CurrentTime(), 0.4);
    }
}

TEST_F(SkinFilmTest, EndsForWhoeverIsLedUnlessTheGuideHasStartedIt) {
    WearFilm("<fileorurl>media/seconds.mp4</fileorurl>");
    auto& film = *Element("film").elementComponent;
    // Taken before anything has started, so it is the state of a guide whose film is closed.
    std::string guides = film.GetState();
    // The second round applies the very same state again. It must close the film then too, so an
    // unchanged state can't be skipped as already done.
    for (int visit : {1, 2}) {
        Control().Play();
        Watch(world, Player(), 0.2);
        EXPECT_TRUE(Player().IsPlaying()) << visit;
        film.SetState(guides);
        world.Run(0.2);
        EXPECT_FALSE(Player().IsOpen()) << visit;
    }
}

TEST_F(SkinFilmTest, IsSeenWhereAGuideHasPausedItAndBehindItsPosterWhereItHasEndedThere) {
    WearFilm("<fileorurl>media/seconds.mp4</fileorurl><posterfile>poster.png</posterfile>");
    auto& film = *Element("film").elementComponent;
    film.SetState(R"({"playing": false, "seconds": 2.5, "poster": false})");
    Settle();
    EXPECT_TRUE(Sees("film", upper, filmSeconds[2]));
    Control().Play();
    Control().SeekMedia(100);
    Watch(world, Player(), 0.2);
    // Kept while the film stands at its end, then applied after a seek to 1.5 has brought the
    // picture back. The poster must return with it.
    std::string ended = film.GetState();
    Control().SeekTo(1.5);
    Settle();
    EXPECT_TRUE(Sees("film", upper, filmSeconds[1]));
    film.SetState(ended);
    Settle();
    EXPECT_TRUE(Sees("film", upper, posterColour));
}

TEST_F(SkinFilmTest, IsSilentWhileAnotherFilmIsToBeHeardAlone) {
    WearFilm("<fileorurl>media/seconds.mp4</fileorurl><autoplay>1</autoplay>");
    Settle();
    float loudest = 0;
    Subscription ears = SoundMixer::onMixed.Add([&](std::span<const float> mix) {
        for (float sample : mix) loudest = std::max(loudest, sample);
    });
    Object& other = Object::Create("Other film");
    // The last round proves that sound comes back, and it leaves no soloist behind for later
    // tests.
    for (bool alone : {false, true, false}) {
        if (alone) DirectionalAudio::soloist = other.Add<SoundSource>();
        if (!alone) DirectionalAudio::soloist = nullptr;
        Watch(world, Player(), 0.2);
        // The first 0.2 seconds let sound from before the change run out. Only the peak after this
        // reset is judged.
        loudest = 0;
        Watch(world, Player(), 0.2);
        EXPECT_EQ(loudest > 0.1f, !alone);
    }
}

TEST_F(SkinFilmTest, InAHeadsetEachEyeSeesItsOwnPart) {
    Path media = TourState::loadingXmlPath.substr(std::string("file://").size()) + "media";
    std::filesystem::copy(TestFilm("around_tb.mp4"), media / "pair_360_tb.mp4");
    Use(Way::Gaze);
    WearFilm("<fileorurl>media/pair_360_tb.mp4</fileorurl><autoplay>1</autoplay>");
    Settle();
    world.Step();
    auto seenBy = [&](Camera& eye) {
        eye.target = std::make_shared<RenderTarget>(256, 256);
        eye.Render();
        auto corners = Element("film").scaleTransform->WorldCorners();
        glm::ivec2 middle = eye.WorldToScreen((corners[0] + corners[2]) / 2.0f);
        Image seen = eye.target->Read();
        const uint8_t* pixel = seen.Pixel(middle.x, middle.y);
        return glm::vec3(pixel[0], pixel[1], pixel[2]);
    };
    // The two expected colours differ almost only in blue, 248 against 7, so with a tolerance of
    // 12 neither eye can pass with the other's half.
    EXPECT_LT(glm::distance(seenBy(*rig.left), glm::vec3(128, 128, 248)), 12);
    EXPECT_LT(glm::distance(seenBy(*rig.right), glm::vec3(127, 127, 7)), 12);
}

TEST_F(SkinFilmTest, ItsBarFollowsThePointerAndHidingMayCloseItUntilItIsShownAgain) {
    WearFilm("<fileorurl>media/seconds.mp4</fileorurl><autoplay>1</autoplay><videoControls>1</videoControls>"
             "<unloadonhide>1</unloadonhide><posterfile>poster.png</posterfile>");
    Settle();
    Object& bar = *Element("film").GetObject().FindBelow("Bar");
    EXPECT_TRUE(Player().IsPlaying() && !bar.Active());
    for (auto* reached : {"Controls", "Play", "Time", "Sound"}) {
        Press(Key::Tab);
        EXPECT_TRUE(pointers.Selected() && pointers.Selected()->Name() == reached) << reached;
    }
    pointers.Select(nullptr);
    // The bar was shown for the keyboard's sake, so it goes within a frame once nothing is
    // selected.
    world.Step();
    EXPECT_FALSE(bar.Active());

    world.input.MoveMouse(PlaceOn("film", upper));
    world.Run(0.05);
    Click(*bar.Child("Play"));
    // The middle of the time bar is 2 seconds of a film that lasts 4. Play was clicked before it
    // and paused the film, so the time stays there.
    Click(*bar.Child("Time"));
    Settle();
    EXPECT_FALSE(Player().IsPlaying());
    EXPECT_NEAR(Player().CurrentTime(), 2, 0.1);

    // No frame passes before the check: hiding closes the film at once. Showing it again brings
    // the poster first, and autoplay restarts it although it was paused before.
    Element("film").SetVisible(false);
    EXPECT_FALSE(Player().IsOpen());
    Element("film").SetVisible(true);
    EXPECT_TRUE(Sees("film", upper, posterColour));
    world.Run(0.1);
    Settle();
    EXPECT_TRUE(Player().IsPlaying());

    // A film that has ended begins anew, too.
    Control().SeekMedia(100);
    Watch(world, Player(), 0.2);
    EXPECT_FALSE(Player().IsPlaying());
    Element("film").SetVisible(false);
    Element("film").SetVisible(true);
    world.Run(0.1);
    EXPECT_TRUE(Player().IsPlaying());
}

TEST_F(SkinFilmTest, TheSeekBarShowsAndSetsTheTimeAndHoldsTheFilmWhileItIsDragged) {
    WearFilm("<fileorurl>media/seconds.mp4</fileorurl><autoplay>1</autoplay>");
    Settle();
    // 0.55 of 4 seconds is 2.2, so the third second's colour is expected. The bar is filled at
    // 0.3, and the playhead covers 0.555.
    ClickAt(PlaceOn("bar", {0.55f, 0.5f}));
    Settle();
    EXPECT_TRUE(Sees("film", upper, filmSeconds[2]));
    EXPECT_TRUE(Sees("bar", {0.3f, 0.5f}, {255, 0, 255}));
    EXPECT_TRUE(Sees("bar", {0.555f, 0.5f}, {0, 255, 255}));
    // A press on the bar may record other calls as well, so only seeks are kept. The first is
    // copied, as the list is cleared before it is repeated.
    std::erase_if(session.clicks, [](auto& sent) { return sent.method != "SeekTime"; });
    auto click = session.clicks.at(0);

    world.input.Press();
    world.Step();
    world.input.MoveMouse(PlaceOn("bar", {0.3f, 0.5f}));
    world.Run(2);
    world.input.Release();
    world.Step();
    // Dropped at 0.3 the film stands at 1.2, and 0.2 seconds of play make 1.4. Had it run on
    // during the two seconds of dragging, the time would be far off.
    Watch(world, Player(), 0.2);
    EXPECT_NEAR(Player().CurrentTime(), 1.4, 0.08);

    session.clicks.clear();
    ASSERT_TRUE(RecordedSession::Repeat(click));
    EXPECT_NEAR(Player().CurrentTime(), 2.2, 0.05);
    // Repeating a recorded click must not record it again, or it would echo between devices.
    EXPECT_TRUE(session.clicks.empty());
}

} // namespace lumora
