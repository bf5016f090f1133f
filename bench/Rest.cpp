#include "engine/base/Clock.h"
#include "engine/graphics/Display.h"
#include "engine/graphics/Renderer.h"
#include "engine/scene/Input.h"
#include "engine/scene/Pace.h"
#include "engine/scene/World.h"
#include "engine/ui/Graphic.h"
#include "engine/ui/Interface.h"

#include <SDL.h>
#include <benchmark/benchmark.h>

#include <ctime>
#include <thread>

namespace lumora {
namespace {

/// A window that nobody sees, with a picture and an interface over it, run as the program runs its own. While the left
/// key is held, the view turns.
class RestTrial {
public:
    static const RestTrial& Get() {
        static const RestTrial trial;
        return trial;
    }

    /// Seconds of processor time for each second on the clock.
    double atRest = 0, inMotion = 0;
    /// Seconds from a touch until the frame that shows it stands in the window.
    double touchAtRest = 0, touchInMotion = 0;

private:
    RestTrial() {
        setenv("SDL_VIDEODRIVER", "offscreen", true);
        Display::Open({.width = 1280, .height = 720});
        {
            World world;
            Renderer renderer;
            Pointers pointers;
            Interface interface;
            Object& head = Object::Create("Camera");
            head.Add<Camera>();
            auto& wall = Object::Create("Wall").Add<MeshRenderer>();
            wall.GetObject().SetLocalPosition({0, 0, 1});
            wall.mesh = Mesh::Quad();
            wall.material = std::make_shared<Material>("colour");
            Rectangle& canvas = Canvas::CreateOnScreen("Canvas");
            for (int i = 0; i < 300; i++)
                Rectangle::Create(std::to_string(i), canvas)
                    .Pin({0, 0}, {i % 20 * 60, i / 20 * 40}, {50, 30})
                    .GetObject()
                    .Add<Plate>();
            bool moves = false;
            auto turning = world.At(Stage::Update, [&] {
                if (moves || Input::Held(Key::Left)) head.SetLocalRotation(head.LocalRotation() * Euler(0, 0.1f, 0));
            });
            for (bool now : {false, true}) {
                moves = now;
                Run(1);
                double processor = ProcessorTime(), start = Time::Real();
                Run(2);
                (now ? inMotion : atRest) = (ProcessorTime() - processor) / (Time::Real() - start);
                (now ? touchInMotion : touchAtRest) = Touch();
            }
        }
        Display::Close();
        unsetenv("SDL_VIDEODRIVER");
    }

    static double ProcessorTime() { return double(std::clock()) / CLOCKS_PER_SEC; }
    static void Step() {
        World::Get().Step();
        Display::Sleep(Pace::Rest());
    }
    static void Run(double seconds) {
        for (double end = Time::Real() + seconds; Time::Real() < end;) Step();
    }
    static void Send(uint32_t type) {
        SDL_Event event{.type = type};
        event.key.keysym.scancode = SDL_SCANCODE_LEFT;
        SDL_PushEvent(&event);
    }

    /// The median of several, by a hand that doesn't wait for a frame to begin.
    static double Touch() {
        std::vector<double> delays;
        for (int touch = 0; touch < 15; touch++) {
            Run(0.4);
            std::atomic<double> touched = 0;
            std::jthread hand([&touched, wait = std::chrono::milliseconds(20 + touch * 7 % 17)] {
                std::this_thread::sleep_for(wait);
                touched = Time::Real();
                Send(SDL_KEYDOWN);
            });
            double shown = 0;
            auto watching = World::Get().At(
                Stage::Bury,
                [&] {
                    if (Input::Down(Key::Left)) shown = Time::Real();
                },
                2);
            while (shown == 0) Step();
            delays.push_back(shown - touched);
            Send(SDL_KEYUP);
        }
        std::ranges::sort(delays);
        return delays[delays.size() / 2];
    }
};

void Judge(benchmark::State& state, double limit, double (*ratio)(const RestTrial&)) {
    for (auto _ : state) state.counters["ratio"] = ratio(RestTrial::Get());
    state.counters["limit"] = limit;
}

/// A still view costs a fraction of what a moving one does. This window, unlike a real one, has to ask for its events.
void RestProcessorTime(benchmark::State& state) {
    Judge(state, 0.2, [](auto& trial) { return trial.atRest / trial.inMotion; });
}
BENCHMARK(RestProcessorTime)->Iterations(1);

/// Whoever comes back to it waits no longer than while it moves.
void RestFirstFrameAfterTouch(benchmark::State& state) {
    Judge(state, 1.2, [](auto& trial) { return trial.touchAtRest / trial.touchInMotion; });
}
BENCHMARK(RestFirstFrameAfterTouch)->Iterations(1);

} // namespace
} // namespace lumora
