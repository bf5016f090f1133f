#include "library/InactivityResponse.h"

#include "foundation/storage/Addresses.h"
#include "library/LibraryWorld.h"
#include "media/films/SkyboxVideoManager.h"
#include "support/Films.h"

namespace lumora {
namespace {

struct InactivityResponseTest : LibraryWorld {
    InactivityResponseTest() {
        NodeState::ShowTiles();
        Object::Create("Library").Add<InactivityResponse>();
        preferences.inactivityTime.SetForThisRun(0.05f);
        preferences.inactivityTimerEnabled.SetForThisRun(true);
    }
    void RestartTour() override { restarts++; }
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
};

TEST_F(InactivityResponseTest, OnlyATourThatNobodyUsesStartsAgain) {
    EXPECT_TRUE(RestartsDespite([] {}));
    EXPECT_FALSE(RestartsDespite([&] { world.input.MoveMouse({5, 5}), world.Step(), world.input.MoveMouse({9, 9}); }));
    EXPECT_FALSE(RestartsDespite([&] { world.input.TouchDown(0, {5, 5}), world.input.TouchUp(0); }));
    Use(Way::Gaze);
    EXPECT_TRUE(RestartsDespite([&] { script->next.head->rotation = Euler(0, 1, 0); }));
    EXPECT_FALSE(RestartsDespite([&] { script->next.head->rotation = Euler(0, 4, 0); }));
    EXPECT_FALSE(RestartsDespite([] { StateManager::appState = AppState::Menu; }));
    StateManager::appState = AppState::Tour;
    EXPECT_FALSE(RestartsDespite([] { preferences.inactivityTimerEnabled.SetForThisRun(false); }));
}

TEST_F(InactivityResponseTest, AFilmIsWatchedUnlessItGoesRoundForEver) {
    auto& film = Object::Create("Film").Add<VideoPlayer>();
    film.Open({"file://" + TestFilm("seconds.mp4").string()}, false);
    ASSERT_TRUE(StandUntil(world, [&] { return film.IsReady(); }));
    EXPECT_FALSE(RestartsDespite([&] { film.Play(); }));
    film.SetLoop(true);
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

TEST_F(InactivityResponseTest, APanoramaFilmStartsAgainInsteadOfItsTour) {
    std::string address = "file://" + TestFilm("seconds.mp4").string();
    TourState::loadingXmlPath = RemoveFilenameFromUrl(address);
    Record node;
    node.Set("input_video_url", "seconds.mp4");
    SkyboxVideoManager& films = SkyboxVideoManager::Build();
    int openings = 0;
    Subscription counting = films.PanoMediaPlayer().onReady.Add([&] { openings++; });
    films.Init("seconds.mp4", node);
    ASSERT_TRUE(StandUntil(world, [&] { return openings == 1; }));
    InactivityResponse::RestartVideoOrTour();
    EXPECT_TRUE(StandUntil(world, [&] { return openings == 2; }));
    EXPECT_EQ(restarts, 0);
}

} // namespace
} // namespace lumora
