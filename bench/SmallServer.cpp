#include "SmallServer.h"

#include "app/Player.h"
#include "engine/base/Clock.h"
#include "engine/scene/World.h"
#include "foundation/edition/Customization.h"
#include "foundation/ports/StateManager.h"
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

struct Times {
    double loading = 0, downloading = 0;
};

/// Loads all nodes of a tour and adds up the times.
Times Load(const std::string& tour) {
    auto stepUntil = [](auto done) {
        for (double start = Time::Real(); !done(); World::Get().Step())
            if (Time::Real() - start > 30) throw std::runtime_error("the sample tour does not go on");
    };
    auto shown = [] { return NodeState::extrasLoaded && StateManager::fadeState == FadeState::Visible; };
    Player player({.tour = tour, .offscreen = true});
    World::Get().Find("Walk")->Destroy();
    Customization::Get().appGraphics.addPanoramaFadeOutTime = false;
    NodeState::Reset();
    stepUntil(shown);
    Times all;
    for (size_t set = 1; set < TourState::open.eyeNodePairs.size(); set++) {
        double start = Time::Real();
        LoadTourData::OpenPanorama(TourState::open.eyeNodePairs[set].front());
        stepUntil([] { return NodeState::texturesLoaded; });
        all.loading += Time::Real() - start;
        stepUntil(shown);
        std::vector<std::string> addresses;
        for (auto* tile : CubeBuilder::Tiles()) addresses.push_back(tile->Address());
        if (tour.starts_with("http")) all.downloading += DownloadBySix(addresses);
    }
    return all;
}

/// Loading nodes from a small server, compared with six parallel plain downloads of their tiles plus loading them from
/// disk.
void ServedNodes(benchmark::State& state) {
    Path home = std::filesystem::temp_directory_path() / fmt::format("lumora-bench-{}", getpid());
    setenv("HOME", home.c_str(), true);
    Folders::SetData(home);
    for (auto _ : state) try {
            Path folder = Folders::Assets() / "tours/lighthouse-point";
            SmallServer server(folder);
            Times local = Load(folder.string()), served = Load(server.Address());
            state.counters["ratio"] = served.loading / (served.downloading + local.loading);
        } catch (const std::exception& error) {
            state.SkipWithError(error.what());
        }
    state.counters["limit"] = 1.5;
    std::filesystem::remove_all(home);
}
BENCHMARK(ServedNodes)->Iterations(1);

} // namespace
