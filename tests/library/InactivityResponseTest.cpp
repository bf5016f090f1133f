#include "library/InactivityResponse.h"

#include "library/LibraryWorld.h"
#include "support/Films.h"

namespace lumora {
namespace {

struct InactivityResponseTest : LibraryWorld {
    InactivityResponseTest() {
        NodeState::tourLoaded = true;
        Object::Create("Library").Add<InactivityResponse>();
        Preferences::SetFloat("global", "fInactivityTime", 0.05f);
        Preferences::SetBool("global", "bInactivityTimerEnabled", true);
    }
    void RestartTour() override { restarts++; }
    /// Whether the tour starts again within four seconds, in the middle of which this happens. It waits three.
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
    EXPECT_FALSE(RestartsDespite([] { Preferences::SetBool("global", "bInactivityTimerEnabled", false); }));
}

TEST_F(InactivityResponseTest, AFilmIsWatchedUnlessItGoesRoundForEver) {
    auto& film = Object::Create("Film").Add<VideoPlayer>();
    film.Open({"file://" + TestFilm("seconds.mp4").string()}, false);
    ASSERT_TRUE(StandUntil(world, [&] { return film.IsReady(); }));
    EXPECT_FALSE(RestartsDespite([&] { film.Play(); }));
    film.SetLoop(true);
    EXPECT_TRUE(RestartsDespite([] {}));
}

} // namespace
} // namespace lumora
