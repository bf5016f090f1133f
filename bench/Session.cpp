#include "BenchPlayer.h"
#include "session/LiveView.h"
#include "session/RemoteControl.h"
#include "session/SessionScene.h"
#include "session/joining/CustomNetworkManager.h"
#include "support/LightVisitor.h"

#include <ctime>
#include <thread>

using namespace lumora;

namespace {

constexpr int many = 50;

/// The seconds for which this thread has worked. Other programs and the drawing itself, which waits for the graphics
/// card, would cover the difference that visitors make.
double WorkTime() {
    timespec time{};
    clock_gettime(CLOCK_THREAD_CPUTIME_ID, &time);
    return double(time.tv_sec) + 1e-9 * double(time.tv_nsec);
}

/// The guide's station with one visitor, then with many. All turn their heads.
struct SessionTrial {
    struct Figures {
        double frame = 0, bytesForEach = 0;
        /// Frames from the guide's change of place until the last visitor was told.
        int framesToAll = 0;
    };
    Figures one, all;

    static const SessionTrial& Get() {
        static const SessionTrial trial;
        return trial;
    }

private:
    SessionTrial() {
        AppSettings& edition = Customization::Get().appSettings;
        Customization::Get().appSessionSettings.broadcastAddress = "127.0.0.1";
        BuildSession();
        World::Get().Step();
        if (!CustomNetworkManager::The().StartHost(0)) throw std::runtime_error("no port for the session");
        for (int i = 0; i < many; i++) {
            visitors.push_back(
                std::make_unique<LightVisitor>(CustomNetworkManager::The().Port(),
                                               LightVisitor::Request{.authUsername = fmt::format("Visitor {}", i),
                                                                     .authProjectCode = edition.projectCode,
                                                                     .authSerial = fmt::format("V-{}", i),
                                                                     .authVersion = edition.minVersionForConnection}));
            FramesUntil([&] {
                visitors.back()->Step();
                return visitors.back()->id != 0;
            });
            if (i == 0) one = Measure();
        }
        all = Measure();
    }

    void Turn() {
        constexpr double interval = 0.05;
        if (Time::Real() - turned < interval) return;
        turned = Time::Real();
        for (auto& visitor : visitors) visitor->Turn(float(turned) * 40);
    }
    /// The seconds for which the station works on a frame.
    double Frame() {
        Turn();
        for (auto& visitor : visitors) visitor->Step();
        std::this_thread::sleep_for(std::chrono::milliseconds(2)); // real visitors have their own machines
        Renderer::Forget(); // else the usual frame would be one that is drawn in some runs, and left out in others
        double start = WorkTime();
        World::Get().Step();
        return WorkTime() - start;
    }
    Figures Measure() {
        auto& manager = CustomNetworkManager::The();
        for (int i = 0; i < 100; i++) Frame();
        Figures figures;
        std::vector<double> frames;
        uint64_t before = manager.BytesSent();
        double start = Time::Real();
        while (Time::Real() - start < 4) frames.push_back(Frame());
        figures.frame = Median(frames);
        figures.bytesForEach = double(manager.BytesSent() - before) / double(visitors.size());

        uint32_t guide = RemoteControl::The().localPlayer->Id();
        for (auto& visitor : visitors) visitor->changes.clear();
        RemoteControl::The().UpdatePlayerPano("https://example.org/tour.xml", fmt::format("node{}", visitors.size()),
                                              "");
        auto told = [&](auto& visitor) { return visitor->changes.contains(guide); };
        while (!std::ranges::all_of(visitors, told)) {
            if (figures.framesToAll++ > 1000) throw std::runtime_error("a visitor is not asked to follow");
            Frame();
        }
        return figures;
    }

    BenchPlayer player;
    std::vector<std::unique_ptr<LightVisitor>> visitors;
    double turned = 0;
};

/// The station's frame with 50 visitors who turn their heads, compared with one visitor.
void SessionFrame(benchmark::State& state) {
    Judge<SessionTrial>(state, 1.5, [](auto& trial) { return trial.all.frame / trial.one.frame; });
}
BENCHMARK(SessionFrame)->Iterations(1);

/// The bytes that each of 50 visitors gets, compared with a single one.
void SessionTraffic(benchmark::State& state) {
    Judge<SessionTrial>(state, 1, [](auto& trial) { return trial.all.bytesForEach / trial.one.bytesForEach / many; });
}
BENCHMARK(SessionTraffic)->Iterations(1);

/// The frames until the last of 50 visitors is asked to follow the guide to another node, minus the frames for one
/// visitor.
void SessionFollowing(benchmark::State& state) {
    Judge<SessionTrial>(state, 3, [](auto& trial) { return trial.all.framesToAll - trial.one.framesToAll; });
}
BENCHMARK(SessionFollowing)->Iterations(1);

} // namespace
