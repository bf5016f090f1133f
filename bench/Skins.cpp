#include "BenchPlayer.h"
#include "panorama/LoadTourData.h"
#include "skin/SkinGlobals.h"
#include "skin/reading/SkinLoader.h"
#include "state/skin/SkinEvents.h"
#include "state/skin/SkinLoadState.h"
#include "state/skin/SkinVariables.h"
#include "state/tour/TourState.h"

#include <benchmark/benchmark.h>

#include <numeric>

using namespace lumora;

namespace {

std::string ElementXml(std::string_view id, std::string_view type, glm::ivec4 box, std::string_view inner) {
    return fmt::format("<element><id>{}</id><type>{}</type><x>{}</x><y>{}</y><width>{}</width><height>{}</height>"
                       "<anchor>0</anchor><alpha>1</alpha><visible>1</visible>{}</element>",
                       id, type, box[0], box[1], box[2], box[3], inner);
}

/// Two elements: a plate that can be clicked and lights up under a pointer, and its text.
std::string ButtonXml(int number) {
    return ElementXml(fmt::format("button{}", number), "rectangle", {number % 10 * 64, 0, 60, 30},
                      "<backgroundenabled>1</backgroundenabled><backgroundcolor>#10272e</backgroundcolor>"
                      "<action><source>click</source><type>gotonext</type><actionvalue>$(next)</actionvalue></action>"
                      "<logicblock><logicproperty>alpha</logicproperty><expression><newvalue>0.5</newvalue><condition>"
                      "<logictrigger>mouseover</logictrigger><logiccomparison>equal</logiccomparison>"
                      "<comparevalue>true</comparevalue></condition></expression></logicblock>" +
                          ElementXml(fmt::format("text{}", number), "text", {0, 0, 60, 30},
                                     fmt::format("<text>No. {}</text><textcolor>#ffffff</textcolor>", number)));
}

/// Panels of 20 elements in one root. As in real skins, most are closed: only every fifth one is visible.
std::string SkinXml(int elements) {
    std::string panels;
    // Ten elements watch the variable "lit", whatever the size of the skin.
    for (int lamp = 0; lamp < 10; lamp++)
        panels += ElementXml("lamp", "container", {0, 0, 10, 10},
                             "<logicblock><logicproperty>alpha</logicproperty><expression><newvalue>0.5</newvalue>"
                             "<condition><logictrigger>variable</logictrigger><variablename>lit</variablename>"
                             "<logiccomparison>equal</logiccomparison><comparevalue>true</comparevalue></condition>"
                             "</expression></logicblock>");
    for (int panel = 0; panel < elements / 20; panel++) {
        std::string inner = panel % 5 ? "<visible>0</visible>" : "";
        for (int button = 0; button < 9; button++) inner += ButtonXml(panel * 10 + button);
        inner += ElementXml(fmt::format("title{}", panel), "text", {600, 0, 200, 30}, "<text>$(ut)</text>");
        panels += ElementXml(fmt::format("panel{}", panel), "container", {20, panel / 5 * 34, 800, 30}, inner);
    }
    return fmt::format("<skin><version>5</version><variable><name>lit</name><type>boolean</type></variable>"
                       "<elements>{}{}</elements></skin>",
                       ElementXml("panels", "container", {0, 0, 1280, 720}, panels),
                       ElementXml("ht_bench", "hotspot", {0, 0, 0, 0}, ButtonXml(-10)));
}

/// The sample tour loads skins of several sizes, idles, and then goes from node to node.
struct SkinTrial {
    double small = 0, large = 0, longestFrame = 0, plainFrame = 0, restingFrame = 0;
    double changeInSmall = 0, changeInLarge = 0;
    struct Held {
        double elements = 0, bytes = 0;
    } early, late;

    /// The trial runs once, for all figures.
    static const SkinTrial& Get() {
        static SkinTrial trial;
        return trial;
    }

private:
    SkinTrial() {
        BenchPlayer player;
        // In turns, so that other work on the machine slows all down alike.
        std::vector<double> smalls, larges, longest, plain, resting, smallChanges, largeChanges;
        for (int round = 0; round < 5; round++) {
            TakeOff();
            plain.push_back(Rest());
            smalls.push_back(Sum(Wear(200)));
            smallChanges.push_back(ChangeVariable());
            auto frames = Wear(2000);
            largeChanges.push_back(ChangeVariable());
            larges.push_back(Sum(frames));
            longest.push_back(std::ranges::max(frames));
            Wear(340);
            resting.push_back(Rest());
        }
        small = Median(smalls), large = Median(larges), longestFrame = Median(longest);
        plainFrame = Median(plain), restingFrame = Median(resting);
        changeInSmall = Median(smallChanges), changeInLarge = Median(largeChanges);

        for (auto& [node, hotspots] : TourState::open.hotspotsDict)
            for (auto& hotspot : hotspots) hotspot.Set("skinid", "ht_bench");
        Customization::Get().appGraphics.panoramaFadeBlackDuration = 0;
        early = ChangeNodes(10);
        late = ChangeNodes(190);
    }

    static double Sum(const std::vector<double>& values) { return std::reduce(values.begin(), values.end()); }

    static double Rest() {
        return Median(FramesUntil([frames = 0]() mutable { return ++frames > 100; }));
    }

    static double ChangeVariable() {
        std::vector<double> times;
        for (int change = 0; change < 201; change++) {
            double start = Time::Real();
            SkinVariables::SetVariableValue("lit", VariableOperation::Not, {});
            times.push_back(Time::Real() - start);
        }
        return Median(times);
    }

    static void TakeOff() {
        SkinGlobals::ResetSkin();
        SkinEvents::Reset();
        SkinLoadState::MarkSkinLoadSettled(false);
        World::Get().Step();
    }

    static std::vector<double> Wear(int elements) {
        TakeOff();
        SkinLoader::Load({.xml = SkinXml(elements)});
        auto frames = FramesUntil([] { return !SkinLoadState::skinLoading; });
        if (SkinGlobals::ElementCount() < size_t(elements)) throw std::runtime_error("the skin does not stand");
        SkinEvents::RunSkin();
        return frames;
    }

    /// Goes back and forth between the first two nodes.
    static Held ChangeNodes(int changes) {
        for (int change = 1; change <= changes; change++) {
            LoadTourData::OpenPanorama(TourState::open.eyeNodePairs.at(change % 2).front());
            FramesUntil([] { return NodeState::extrasLoaded && StateManager::fadeState == FadeState::Visible; });
        }
        Rest();
        return {double(SkinGlobals::ElementCount() + SkinGlobals::PanoElementsDict.size()), ResidentBytes()};
    }
};

/// Building 2,000 elements, compared with 200.
void SkinBuilding(benchmark::State& state) {
    Judge<SkinTrial>(state, 12, [](auto& trial) { return trial.large / trial.small; });
}
BENCHMARK(SkinBuilding)->Iterations(1);

/// The longest frame while 2,000 elements are built, compared with the time slice plus a usual frame.
void SkinLongestFrame(benchmark::State& state) {
    Judge<SkinTrial>(state, 1,
                     [](auto& trial) { return trial.longestFrame / (SkinLoader::frameBudget + trial.plainFrame); });
}
BENCHMARK(SkinLongestFrame)->Iterations(1);

/// A frame with an idle skin of 340 elements, compared with one without a skin.
void SkinAtRest(benchmark::State& state) {
    Judge<SkinTrial>(state, 1.3, [](auto& trial) { return trial.restingFrame / trial.plainFrame; });
}
BENCHMARK(SkinAtRest)->Iterations(1);

/// Changing a variable with ten watchers among 2,000 elements, compared with ten among 200.
void SkinVariableChange(benchmark::State& state) {
    Judge<SkinTrial>(state, 1.5, [](auto& trial) { return trial.changeInLarge / trial.changeInSmall; });
}
BENCHMARK(SkinVariableChange)->Iterations(1);

/// Registered elements after 200 changes of the node, compared with after 10.
void SkinRegistryGrowth(benchmark::State& state) {
    Judge<SkinTrial>(state, 1, [](auto& trial) { return trial.late.elements / trial.early.elements; });
}
BENCHMARK(SkinRegistryGrowth)->Iterations(1);

void SkinMemoryGrowth(benchmark::State& state) {
    Judge<SkinTrial>(state, 1.05, [](auto& trial) { return trial.late.bytes / trial.early.bytes; });
}
BENCHMARK(SkinMemoryGrowth)->Iterations(1);

} // namespace
