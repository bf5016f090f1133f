#include "library/InactivityResponse.h"

#include "engine/web/WebView.h"
#include "library/LibraryWorld.h"
#include "media/sound/AudioPlayerControl.h"
#include "support/Films.h"
#include "support/ScriptedPage.h"

namespace lumora {
namespace {

struct InactivityResponseTest : LibraryWorld {
    InactivityResponseTest() {
        NodeState::ShowTiles();
        Object::Create("Library").Add<InactivityResponse>();
        preferences.inactivityTime.SetForThisRun(0.05f);
        preferences.inactivityTimerEnabled.SetForThisRun(true);
    }
    void BeginAnew(std::function<bool()> nobodyCame) override {
        restarts++;
        isAlone = std::move(nobodyCame);
    }
    /// Whether the tour restarts within four seconds if `sign` happens after two. The timer is set to three seconds.
    bool RestartsDespite(const std::function<void()>& sign) {
        Press(Key::A);
        restarts = 0;
        world.Run(2);
        sign();
        world.Run(2);
        return restarts > 0;
    }
    int restarts = 0;
    std::function<bool()> isAlone;
};

TEST_F(InactivityResponseTest, OnlyATourThatNobodyUsesStartsAgain) {
    EXPECT_TRUE(RestartsDespite([] {}) && isAlone());
    Press(Key::A);
    EXPECT_FALSE(isAlone()) << "somebody has come while the tour's file was read";
    EXPECT_FALSE(RestartsDespite([&] { world.input.MoveMouse({5, 5}), world.Step(), world.input.MoveMouse({9, 9}); }));
    EXPECT_FALSE(RestartsDespite([&] { world.input.TouchDown(0, {5, 5}), world.input.TouchUp(0); }));
    Use(Way::Gaze);
    EXPECT_TRUE(RestartsDespite([&] { script->next.head->rotation = Euler(0, 1, 0); }));
    EXPECT_FALSE(RestartsDespite([&] { script->next.head->rotation = Euler(0, 4, 0); }));
    EXPECT_FALSE(RestartsDespite([] { StateManager::appState = AppState::Menu; }));
    StateManager::appState = AppState::Tour;
    EXPECT_FALSE(RestartsDespite([] { preferences.inactivityTimerEnabled.SetForThisRun(false); }));
}

TEST_F(InactivityResponseTest, TheNextVisitorPointsAsTheOneBeforeCouldAtFirst) {
    preferences.gazeMode.Set(true);
    EventManager::onNextVisitor(false);
    EXPECT_FALSE(preferences.gazeMode.Get()) << "a visitor's key has switched it on";
    Use(Way::Gaze);
    EventManager::onNextVisitor(true);
    EXPECT_TRUE(preferences.gazeMode.Get()) << "without controllers, only a look can have said so";
    preferences.gazeMode.Set(true);
    preferences.keepGazeMode.Set(true);
    EventManager::onNextVisitor(false);
    EXPECT_TRUE(preferences.gazeMode.Get()) << "it was chosen in the settings";
}

TEST_F(InactivityResponseTest, FilmsAndSoundsHaveAnAudienceUnlessTheyGoRoundForEver) {
    auto& film = Object::Create("Film").Add<VideoPlayer>();
    film.Open({Address::OfProgram(TestFilm("seconds.mp4").string())}, false);
    ASSERT_TRUE(StandUntil(world, [&] { return film.IsReady(); }));
    EXPECT_FALSE(RestartsDespite([&] { film.Play(); }));
    film.SetLoop(true);
    EXPECT_TRUE(RestartsDespite([] {}));
    film.Stop();

    auto& sound = AudioPlayerControl::AddTo(Object::Create("Sound"), "file://" + TestFilm("seconds.mp4").string(), 1);
    EXPECT_FALSE(RestartsDespite([&] { sound.Play({}); }));
    sound.isBackground = true;
    EXPECT_TRUE(RestartsDespite([] {}));
    sound.Stop();

    ScriptedPage::All pages;
    WebView& view = WebView::Create("Page", Rectangle::Create("Place", Object::Create("Canvas")));
    EXPECT_FALSE(RestartsDespite([&] { view.Page().plays = true; }));
    view.Page().plays = false;
    EXPECT_TRUE(RestartsDespite([] {}));
}

TEST_F(InactivityResponseTest, WhoGuidesOrIsGuidedIsLeftAlone) {
    struct Session : GuidedSession {
        SessionStatus Status() const override { return status; }
        SessionStatus status;
    } guided;
    guided.PlugIn();
    EXPECT_FALSE(RestartsDespite([&] { guided.status = {.guide = true}; }));
    EXPECT_FALSE(RestartsDespite([&] { guided.status = {.following = true}; }));
    guided.status = {.joined = true};
    EXPECT_TRUE(RestartsDespite([] {}));
}

} // namespace
} // namespace lumora
