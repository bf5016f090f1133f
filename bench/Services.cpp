#include "BenchPlayer.h"
#include "library/MainMenu.h"
#include "services/diagnostics/PerformanceProfiler.h"
#include "services/server/FeaturedToursManager.h"

#include <arpa/inet.h>
#include <numeric>
#include <sys/socket.h>

namespace lumora {
namespace {

/// Accepts connections but never answers.
class SilentServer {
public:
    SilentServer() {
        sockaddr_in address{.sin_family = AF_INET, .sin_addr = {htonl(INADDR_LOOPBACK)}};
        socklen_t size = sizeof address;
        auto* any = reinterpret_cast<sockaddr*>(&address);
        if (bind(listener, any, size) != 0 || listen(listener, 100) != 0 || getsockname(listener, any, &size) != 0)
            throw std::runtime_error("no port to listen on");
        port = ntohs(address.sin_port);
    }
    ~SilentServer() { close(listener); }
    std::string Address() const { return fmt::format("http://127.0.0.1:{}", port); }

private:
    int listener = socket(AF_INET, SOCK_STREAM, 0), port = 0;
};

/// Opens the menu many times, alternately with a silent server and without a server. Then draws frames, alternately
/// with and without the recorder.
struct ServiceTrial {
    static const ServiceTrial& Get() {
        static const ServiceTrial trial;
        return trial;
    }

    ServiceTrial() {
        BenchPlayer player;
        SilentServer server;
        AppSettings& edition = Customization::Get().appSettings;
        edition.serverUrlV2 = server.Address();
        edition.apiKey = std::string(64, '0');
        OpenMenu();
        for (int round = 0; round < 300; round++) {
            edition.useApiV2 = false;
            alone.push_back(OpenMenu());
            edition.useApiV2 = true;
            FeaturedToursManager::Reset();
            silent.push_back(OpenMenu());
        }
        edition.useApiV2 = false;

        auto& recorder = Object::Create("Recorder").Add<PerformanceProfiler>();
        for (int round = 0; round < 40; round++) {
            recorder.SetEnabled(round % 2);
            World::Get().Step();
            int count = 0;
            auto frames = FramesUntil([&] { return count++ == 50; });
            std::ranges::copy(frames, std::back_inserter(round % 2 ? recorded : plain));
        }
    }

    /// Times in seconds.
    std::vector<double> alone, silent, plain, recorded;

private:
    static double OpenMenu() {
        MainMenu& menu = MainMenu::The();
        StateManager::appState = AppState::Menu;
        menu.GetStorage();
        World::Get().Step();
        double began = Time::Real();
        menu.GetFeatured();
        FramesUntil([&] {
            auto cards = menu.GetObject().GetAllBelow<PreviewCard>();
            return !cards.empty() && cards.front()->GetObject().GetBelow<Picture>()->GetTexture();
        });
        return Time::Real() - began;
    }
};

/// The menu opens in one of two times, with a frame more or less. A median would jump between them.
double Mean(const std::vector<double>& values) {
    return std::accumulate(values.begin(), values.end(), 0.0) / double(values.size());
}

void MenuWithSilentServer(benchmark::State& state) {
    Judge<ServiceTrial>(state, 1.05, [](auto& trial) { return Mean(trial.silent) / Mean(trial.alone); });
}
BENCHMARK(MenuWithSilentServer)->Iterations(1);

void FrameWithRecorder(benchmark::State& state) {
    Judge<ServiceTrial>(state, 1.05, [](auto& trial) { return Median(trial.recorded) / Median(trial.plain); });
}
BENCHMARK(FrameWithRecorder)->Iterations(1);

} // namespace
} // namespace lumora
