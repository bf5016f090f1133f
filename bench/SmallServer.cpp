#include "SmallServer.h"

#include "BenchPlayer.h"
#include "panorama/CubeBuilder.h"
#include "panorama/LoadTourData.h"
#include "panorama/QuadHandler.h"
#include "state/tour/NodeState.h"
#include "state/tour/TourState.h"

#include <benchmark/benchmark.h>
#include <curl/curl.h>

#include <atomic>
#include <thread>
#include <unistd.h>

using namespace lumora;

namespace {

double DownloadBySix(const std::vector<std::string>& addresses) {
    double start = Time::Real();
    std::atomic<size_t> next = 0;
    std::vector<std::jthread> threads;
    for (int i = 0; i < 6; i++)
        threads.emplace_back([&] {
            CURL* handle = curl_easy_init();
            curl_easy_setopt(
                handle, CURLOPT_WRITEFUNCTION, +[](char*, size_t size, size_t count, void*) { return size * count; });
            for (size_t at; (at = next++) < addresses.size();) {
                curl_easy_setopt(handle, CURLOPT_URL, addresses[at].c_str());
                curl_easy_perform(handle);
            }
            curl_easy_cleanup(handle);
        });
    threads.clear();
    return Time::Real() - start;
}

/// The whole program with the sample tour, from a folder or an address.
class OpenTour {
public:
    explicit OpenTour(const std::string& tour) : player({.tour = tour, .offscreen = true}) {
        World::Get().Find("Walk")->Destroy();
        Customization::Get().appGraphics.addPanoramaFadeOutTime = false;
        NodeState::Reset();
        StepUntil(Shown);
    }
    static size_t Count() { return TourState::open.eyeNodePairs.size(); }
    /// Returns, once the node can be seen, the seconds that its tiles took.
    static double Visit(size_t node) {
        double start = Time::Real();
        LoadTourData::OpenPanorama(TourState::open.eyeNodePairs[node].front());
        StepUntil([] { return NodeState::texturesLoaded; });
        double loading = Time::Real() - start;
        StepUntil(Shown);
        return loading;
    }

private:
    static bool Shown() { return NodeState::extrasLoaded && StateManager::fadeState == FadeState::Visible; }
    static void StepUntil(const std::function<bool()>& done) { FramesUntil(done); }
    Player player;
};

/// A new home folder for the program, and a small server for the sample tour.
struct ServedTour {
    Path home = std::filesystem::temp_directory_path() / fmt::format("lumora-bench-{}", getpid());
    Path folder = Folders::Assets() / "tours/lighthouse-point";
    SmallServer server{folder};
    ServedTour() {
        setenv("HOME", home.c_str(), true);
        Folders::SetData(home);
    }
    ~ServedTour() { std::filesystem::remove_all(home); }
};

/// Loading nodes from a small server, compared with six parallel plain downloads of their tiles plus loading them from
/// disk.
double LoadingAgainstDownloads() {
    ServedTour tour;
    double local = 0, served = 0, downloading = 0;
    {
        OpenTour open(tour.folder.string());
        for (size_t node = 1; node < open.Count(); node++) local += open.Visit(node);
    }
    OpenTour open(tour.server.Address());
    for (size_t node = 1; node < open.Count(); node++) {
        served += open.Visit(node);
        std::vector<std::string> addresses;
        for (auto* tile : CubeBuilder::Tiles()) addresses.push_back(tile->Address());
        downloading += DownloadBySix(addresses);
    }
    return served / (downloading + local);
}

/// The slowest of 100 visits to nodes from a small server, compared with the median of that node.
double SlowestAgainstMedian() {
    ServedTour tour;
    OpenTour open(tour.server.Address());
    std::vector<std::vector<double>> times(open.Count());
    for (size_t visit = 1; visit <= 100; visit++)
        times[visit % open.Count()].push_back(open.Visit(visit % open.Count()));
    double worst = 0;
    for (auto& node : times) worst = std::max(worst, std::ranges::max(node) / Median(node));
    return worst;
}

void JudgeServed(benchmark::State& state, double limit, double (*ratio)()) {
    for (auto _ : state) try {
            state.counters["ratio"] = ratio();
        } catch (const std::exception& error) {
            state.SkipWithError(error.what());
        }
    state.counters["limit"] = limit;
}

void ServedNodes(benchmark::State& state) { JudgeServed(state, 1.5, LoadingAgainstDownloads); }
BENCHMARK(ServedNodes)->Iterations(1);

void ServedSlowestNode(benchmark::State& state) { JudgeServed(state, 2, SlowestAgainstMedian); }
BENCHMARK(ServedSlowestNode)->Iterations(1);

} // namespace
