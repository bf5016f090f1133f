#include "BenchPlayer.h"
#include "engine/scene/Input.h"
#include "panorama/LoadTourData.h"
#include "support/TestScreen.h"

#include <SDL.h>

#include <atomic>
#include <ctime>
#include <thread>

namespace lumora {
namespace {

/// The whole program in a window on an invisible screen, in a place of the sample tour where nothing moves. It is left
/// alone, then a key is touched now and then, and again while the view turns all the time.
class RestTrial {
public:
    static const RestTrial& Get() {
        static const RestTrial trial;
        return trial;
    }

    /// Seconds of processor time for each second on the clock.
    double atRest = 0;
    /// Seconds from each touch until the frame that shows it stands in the window.
    std::vector<double> touchesAtRest, touchesInMotion;

private:
    RestTrial() {
        TestScreen screen(1280, 720);
        TemporaryFolder home;
        setenv("DISPLAY", screen.Name().c_str(), true);
        setenv("SDL_VIDEODRIVER", "x11", true);
        setenv("HOME", home.Get().c_str(), true);
        Folders::SetData(home.Get());
        {
            Player player(Options{.overrides = {"skipSplashInEditor", "AppSettings.allowNetworking=false"}});
            struct Hand : Component {};
            Object::Create("Hand").Add<Hand>().StartRoutine([this] { return Run(); });
            player.Run();
        }
        unsetenv("SDL_VIDEODRIVER");
    }

    Routine Run() {
        auto processorTime = [] { return double(std::clock()) / CLOCKS_PER_SEC; };
        auto nodeShown = [] { return NodeState::extrasLoaded && StateManager::fadeState == FadeState::Visible; };
        co_await Until(nodeShown);
        LoadTourData::OpenPanorama("node3");
        co_await Until([&] { return NodeState::currentNodeId == "node3" && nodeShown(); });
        co_await RealSeconds(5);
        double processor = processorTime(), start = Time::Real();
        co_await RealSeconds(5);
        atRest = (processorTime() - processor) / (Time::Real() - start);

        for (int touch = 0; touch < 25; touch++) co_await Touch(0.5, touchesAtRest);
        auto turning = World::Get().At(Stage::Update, [] {
            Object& head = Camera::Main()->GetObject();
            head.SetRotation(head.Rotation() * Euler(0, 0.1f, 0));
        });
        for (int touch = 0; touch < 25; touch++) co_await Touch(0.5, touchesInMotion);
        World::Get().Quit();
    }

    static void Send(uint32_t type) {
        SDL_Event event{.type = type};
        event.key.keysym.scancode = SDL_SCANCODE_LEFT;
        SDL_PushEvent(&event);
    }

    /// The hand does not wait for a frame to begin.
    static Routine Touch(double pause, std::vector<double>& delays) {
        co_await RealSeconds(pause);
        std::atomic<double> touched = 0;
        double shown = 0;
        bool felt = false;
        auto watching = World::Get().At(
            Stage::Bury,
            [&, last = Renderer::LastFrame().number]() mutable {
                felt |= Input::Down(Key::Left);
                bool drawn = std::exchange(last, Renderer::LastFrame().number) != last;
                if (felt && drawn && shown == 0) shown = Time::Real();
            },
            2);
        std::jthread hand([&touched, wait = std::chrono::milliseconds(20 + delays.size() * 7 % 17)] {
            std::this_thread::sleep_for(wait);
            touched = Time::Real();
            Send(SDL_KEYDOWN);
        });
        co_await Until([&] { return shown > 0; });
        Send(SDL_KEYUP);
        delays.push_back(shown - touched);
    }
};

/// A still view takes at most this part of a processor core.
void RestProcessorTime(benchmark::State& state) {
    Judge<RestTrial>(state, 0.02, [](auto& trial) { return trial.atRest; });
}
BENCHMARK(RestProcessorTime)->Iterations(1);

/// Whoever comes back to a still view waits no longer than while it moves.
void RestFirstFrameAfterTouch(benchmark::State& state) {
    Judge<RestTrial>(state, 1.2,
                     [](auto& trial) { return Median(trial.touchesAtRest) / Median(trial.touchesInMotion); });
}
BENCHMARK(RestFirstFrameAfterTouch)->Iterations(1);

} // namespace
} // namespace lumora
