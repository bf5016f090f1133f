#include "BenchPlayer.h"
#include "engine/graphics/Rehearsal.h"
#include "media/models/ModelLoader.h"
#include "panorama/LoadTourData.h"

#include <ctime>

using namespace lumora;

namespace {

/// The whole program opens the place with the sample tour's only model, then another one, and then the first one again.
/// The driver finds no programs on the disk, as on a machine that has never shown a model.
class FirstModel {
public:
    /// The longest frame of each visit, in seconds of this thread's processor time: other work on the machine would
    /// disturb the single frame that counts.
    double first = 0, again = 0;

    static const FirstModel& Get() {
        static const FirstModel model;
        return model;
    }

private:
    FirstModel() {
        setenv("MESA_SHADER_CACHE_DISABLE", "true", true);
        BenchPlayer player;
        // Somebody looks at the first place for a moment.
        FramesUntil([start = Time::Real()] { return Time::Real() - start > 1 && !Rehearsal::Waits(); });
        for (const char* node : {"node8", "node5"}) Visit(node);
        first = Visit("node7");
        Visit("node8");
        again = Visit("node7");
    }

    static double ProcessorTime() {
        timespec now{};
        clock_gettime(CLOCK_THREAD_CPUTIME_ID, &now);
        return double(now.tv_sec) + double(now.tv_nsec) * 1e-9;
    }

    static double Visit(const std::string& node) {
        constexpr int framesAfter = 60;
        LoadTourData::OpenPanorama(node);
        double longest = 0, last = ProcessorTime();
        FramesUntil([&, after = 0]() mutable {
            double now = ProcessorTime();
            longest = std::max(longest, now - std::exchange(last, now));
            bool open = NodeState::currentNodeId == node && NodeState::extrasLoaded && !ModelLoader::IsLoading() &&
                        StateManager::fadeState == FadeState::Visible;
            return open && ++after > framesAfter;
        });
        return longest;
    }
};

/// The longest frame when a model is seen for the first time, compared with the second time.
void FirstModelFrame(benchmark::State& state) {
    Judge<FirstModel>(state, 50, [](auto& model) { return model.first / model.again; });
}
BENCHMARK(FirstModelFrame)->Iterations(1);

} // namespace
