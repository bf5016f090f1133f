#pragma once

#include "app/Player.h"
#include "engine/base/Clock.h"
#include "engine/graphics/Renderer.h"
#include "engine/scene/World.h"
#include "foundation/edition/Customization.h"
#include "foundation/ports/StateManager.h"
#include "state/tour/NodeState.h"

#include <benchmark/benchmark.h>
#include <fmt/format.h>

#include <fstream>
#include <unistd.h>

namespace lumora {

inline double Median(std::vector<double> values) {
    std::ranges::sort(values);
    return values[values.size() / 2];
}

inline double ResidentBytes() {
    double all = 0, resident = 0;
    std::ifstream("/proc/self/statm") >> all >> resident;
    return resident * double(sysconf(_SC_PAGESIZE));
}

/// Steps the world until `done` and returns the real seconds of each frame.
inline std::vector<double> FramesUntil(const std::function<bool()>& done, double limit = 30) {
    std::vector<double> frames;
    for (double began = Time::Real(); !done();) {
        double start = Time::Real();
        if (start - began > limit) throw std::runtime_error("the sample tour does not go on");
        Renderer::Forget(); // each frame is drawn, though nothing may have changed
        World::Get().Step();
        frames.push_back(Time::Real() - start);
    }
    return frames;
}

/// Reports one figure of a trial. The trial runs once for all its figures.
template <class Trial>
void Judge(benchmark::State& state, double limit, const std::function<double(const Trial&)>& ratio) {
    for (auto _ : state) try {
            state.counters["ratio"] = ratio(Trial::Get());
        } catch (const std::exception& error) {
            state.SkipWithError(error.what());
        }
    state.counters["limit"] = limit;
}

/// The whole program off-screen, on the real clock and with its own home folder, at the first node of the sample tour.
class BenchPlayer {
public:
    BenchPlayer() {
        setenv("HOME", home.c_str(), true);
        Folders::SetData(home);
        player.emplace(Options{.offscreen = true});
        World::Get().Find("Walk")->Destroy();
        // Fading out is not a part of loading.
        Customization::Get().appGraphics.addPanoramaFadeOutTime = false;
        FramesUntil([] { return NodeState::extrasLoaded && StateManager::fadeState == FadeState::Visible; });
    }
    ~BenchPlayer() {
        player.reset();
        std::filesystem::remove_all(home);
    }

private:
    Path home = std::filesystem::temp_directory_path() / fmt::format("lumora-bench-{}", getpid());
    std::optional<Player> player;
};

} // namespace lumora
