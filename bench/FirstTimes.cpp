#include "BenchPlayer.h"
#include "engine/graphics/Rehearsal.h"
#include "foundation/ports/EventManager.h"
#include "media/models/ModelLoader.h"
#include "panorama/LoadTourData.h"
#include "support/TestHeadset.h"
#include "ui/web/WebViewHolder.h"
#include "xr/devices/XRManager.h"

#include <ctime>

using namespace lumora;

namespace {

/// The whole program shows something, then the same once more. The driver finds no programs on the disk, as on a
/// machine that has never shown it.
class FirstTime {
public:
    /// The longest frame of each time, in seconds of this thread's processor time: other work on the machine would
    /// disturb the single frame that counts.
    double first = 0, again = 0;

protected:
    struct Machine {
        Machine() { setenv("MESA_SHADER_CACHE_DISABLE", "true", true); }
    } machine;

    /// Somebody looks at a place for a moment.
    static void Look() {
        FramesUntil([start = Time::Real()] { return Time::Real() - start > 1 && !Rehearsal::Waits(); });
    }

    static double LongestFrame(const std::function<void()>& act, const std::function<bool()>& done) {
        constexpr int framesAfter = 60;
        HaveMemory();
        double longest = 0, last = ProcessorTime();
        act();
        FramesUntil([&, after = 0]() mutable {
            double now = ProcessorTime();
            longest = std::max(longest, now - std::exchange(last, now));
            return done() && ++after > framesAfter;
        });
        return longest;
    }

    static double Visit(const std::string& node) {
        return LongestFrame([&] { LoadTourData::OpenPanorama(node); },
                            [&] {
                                return NodeState::currentNodeId == node && NodeState::extrasLoaded &&
                                       !ModelLoader::IsLoading() && StateManager::fadeState == FadeState::Visible;
                            });
    }

private:
    /// On a virtual machine, to touch a picture's memory first can take longer than all that is measured here. So the
    /// program has touched enough of it before, and keeps that.
    static void HaveMemory() {
        std::array<std::vector<char>, 4> blocks;
        for (auto& block : blocks) block.assign(30 << 20, 1);
        benchmark::DoNotOptimize(blocks);
    }
    static double ProcessorTime() {
        timespec now{};
        clock_gettime(CLOCK_THREAD_CPUTIME_ID, &now);
        return double(now.tv_sec) + double(now.tv_nsec) * 1e-9;
    }
};

/// Judges by how much the longest frame is longer the first time. The median of three runs counts.
template <class Trial> void JudgeFirst(benchmark::State& state) {
    for (auto _ : state) try {
            std::vector<double> ratios;
            for (int run = 0; run < 3; run++) {
                Trial trial;
                ratios.push_back(trial.first / trial.again);
            }
            state.counters["ratio"] = Median(ratios);
        } catch (const std::exception& error) {
            state.SkipWithError(error.what());
        }
    state.counters["limit"] = 4;
}

/// The sample tour's only model.
struct FirstModel : FirstTime {
    BenchPlayer player;
    FirstModel() {
        Look();
        for (const char* node : {"node8", "node5"}) Visit(node);
        first = Visit("node7");
        Visit("node8");
        again = Visit("node7");
    }
};
void FirstModelFrame(benchmark::State& state) { JudgeFirst<FirstModel>(state); }
BENCHMARK(FirstModelFrame)->Iterations(1);

/// The viewer turns round.
struct FirstTurn : FirstTime {
    BenchPlayer player;
    FirstTurn() {
        Look();
        first = Turn();
        again = Turn();
    }
    static double Turn() {
        float turned = 0;
        return LongestFrame([] {},
                            [&] {
                                XRManager::The().rig.head->SetLocalRotation(Euler(-turned / 8, turned, 0));
                                return (turned += 2) > 360;
                            });
    }
};
void FirstTurnFrame(benchmark::State& state) { JudgeFirst<FirstTurn>(state); }
BENCHMARK(FirstTurnFrame)->Iterations(1);

/// A page of the sample tour.
struct FirstPage : FirstTime {
    BenchPlayer player;
    FirstPage() {
        Visit("node3");
        Look();
        first = Open();
        again = Open();
    }
    static double Open() {
        bool shown = false;
        Subscription listening = EventManager::onMediaShown.Add([&](auto&, bool arrived) { shown = arrived; });
        double longest =
            LongestFrame([] { WebViewHolder::The().ShowWebView("pages/lens.html", ""); }, [&] { return shown; });
        WebViewHolder::The().HideWebView(false);
        Look();
        return longest;
    }
};
void FirstPageFrame(benchmark::State& state) { JudgeFirst<FirstPage>(state); }
BENCHMARK(FirstPageFrame)->Iterations(1);

/// A headset's view, from its first picture on.
struct FirstHeadset : FirstTime {
    TestHeadset headset;
    BenchPlayer player;
    FirstHeadset() {
        for (auto& controller : headset.room.controllers) controller.profile = "oculus/touch_controller";
        Look();
        first = PutOn();
        again = PutOn();
    }
    static double PutOn() {
        XRManager::The().ToggleVR();
        FramesUntil([] { return XRManager::VrInitialized(); });
        double longest = LongestFrame([] {}, [] { return XRManager::vrActive; });
        XRManager::The().ToggleVR();
        FramesUntil([] { return !XRManager::vrActive && !XRManager::The().InitInProgress(); });
        return longest;
    }
};
void FirstHeadsetFrame(benchmark::State& state) { JudgeFirst<FirstHeadset>(state); }
BENCHMARK(FirstHeadsetFrame)->Iterations(1);

} // namespace
