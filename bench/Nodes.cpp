#include "BenchPlayer.h"
#include "engine/base/Clock.h"
#include "engine/base/Texts.h"
#include "engine/graphics/Image.h"
#include "engine/scene/World.h"
#include "foundation/ports/EventManager.h"
#include "foundation/ports/StateManager.h"
#include "panorama/CubeBuilder.h"
#include "panorama/LoadTourData.h"
#include "panorama/QuadHandler.h"
#include "state/tour/NodeState.h"
#include "state/tour/TourState.h"
#include "xr/devices/XRManager.h"

#include <benchmark/benchmark.h>

using namespace lumora;

namespace {

constexpr int rounds = 5;

/// The whole program, off-screen and on the real clock, walks through the sample tour five times and looks around in
/// each node. It always goes round in the same direction, because the pictures of the last node are kept for the way
/// back.
class TourWalk {
public:
    /// Times are in seconds, one for each round. Their median counts, because other work on the machine can disturb
    /// single rounds.
    struct Node {
        std::string id;
        std::vector<double> loading, decoding, longestFrame;
        double decodedBytes = 0;
    };
    std::vector<Node> nodes;
    std::vector<double> frames, bytesAfterRound;

    /// The walk happens once, for all figures.
    static const TourWalk& Get() {
        static TourWalk walk;
        return walk;
    }

private:
    TourWalk() {
        BenchPlayer player;
        for (auto& set : TourState::open.eyeNodePairs) nodes.push_back({.id = set.front()});
        std::ranges::rotate(nodes, nodes.begin() + 1); // the first node is already open
        for (int round = 0; round < rounds; round++) {
            for (auto& node : nodes) Visit(node);
            bytesAfterRound.push_back(ResidentBytes());
        }
    }

    void Visit(Node& node) {
        double asked = 0, ready = 0;
        Subscription listening = EventManager::onTourTilesReady.Add([&] { ready = Time::Real(); });
        size_t first = frames.size();
        // Opens the node in the middle of a frame, as a click would.
        Subscription opening = World::Get().At(Stage::Pointers, [&] {
            if (asked > 0) return;
            asked = Time::Real();
            LoadTourData::OpenPanorama(node.id);
        });
        StepUntil([&] { return ready > 0 && StateManager::fadeState != FadeState::Black; });
        if (NodeState::TilesMissing()) throw std::runtime_error("tiles of " + node.id + " are missing");
        node.loading.push_back(ready - asked);
        node.longestFrame.push_back(*std::max_element(frames.begin() + first, frames.end()));

        int pan = 0;
        StepUntil([&] {
            XRManager::The().rig.head->SetLocalRotation(Euler(0, float(pan), 0));
            return ++pan > 360;
        });
        Decode(node);
    }

    /// Decodes the visible tiles from memory, on this thread.
    static void Decode(Node& node) {
        double seconds = 0;
        node.decodedBytes = 0;
        for (auto* tile : CubeBuilder::Tiles()) {
            std::string file = ReadFile(UnescapeUrl(Replace(tile->Address(), "file://", ""))).value();
            double start = Time::Real();
            node.decodedBytes += double(DecodeImage(file).pixels.size());
            seconds += Time::Real() - start;
        }
        node.decoding.push_back(seconds);
    }

    void StepUntil(const std::function<bool()>& done) {
        std::ranges::copy(FramesUntil(done), std::back_inserter(frames));
    }
};

/// From requesting a node to its last tile, compared with one thread that only decodes the tiles. All nodes together.
void NodeLoading(benchmark::State& state) {
    Judge<TourWalk>(state, 0.5, [](auto& walk) {
        double loading = 0, decoding = 0;
        for (auto& node : walk.nodes) {
            loading += Median(node.loading);
            decoding += Median(node.decoding);
        }
        return loading / decoding;
    });
}
BENCHMARK(NodeLoading)->Iterations(1);

/// The longest frame from requesting a node until the view opens, in the worst node, compared with the median of all
/// frames.
void NodeLongestFrame(benchmark::State& state) {
    Judge<TourWalk>(state, 3, [](auto& walk) {
        double longest = 0;
        for (auto& node : walk.nodes) longest = std::max(longest, Median(node.longestFrame));
        return longest / Median(walk.frames);
    });
}
BENCHMARK(NodeLongestFrame)->Iterations(1);

/// Memory after the last round, compared with the first round.
void NodeMemoryGrowth(benchmark::State& state) {
    Judge<TourWalk>(state, 1.05, [](auto& walk) { return walk.bytesAfterRound.back() / walk.bytesAfterRound.front(); });
}
BENCHMARK(NodeMemoryGrowth)->Iterations(1);

/// Memory after the last round, compared with 150 MB plus three times the pictures of the current node.
void NodeMemory(benchmark::State& state) {
    Judge<TourWalk>(state, 1, [](auto& walk) {
        return walk.bytesAfterRound.back() / (3 * walk.nodes.back().decodedBytes + 150e6);
    });
}
BENCHMARK(NodeMemory)->Iterations(1);

} // namespace
