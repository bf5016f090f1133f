/*
 * Times the reading of a generated tour with 500 nodes and 20 hotspots on each. One benchmark
 * measures parsing and opening together, the other only opening, with the parsing done while the
 * clock stands still. Both build the text before their loop, so its cost is not counted. Their
 * limits are plain numbers in milliseconds and must change together with the unit given at
 * registration.
 */
#include "foundation/preferences/Preferences.h"
#include "tour/readers/TourReader.h"

#include <benchmark/benchmark.h>

using namespace lumora;

namespace {

/// A tour as authoring tools write it: each node has tiles, texts, a sound and links to others.
std::string MakeTour(int nodes, int hotspotsOfEach) {
    std::string text = "<?xml version=\"1.0\"?><tour start=\"node1\" appversion=\"7.1.9\">";
    // The iterator refers to the string itself, not to a place in it, so it stays valid when the
    // string grows and when += is used in between.
    auto out = std::back_inserter(text);
    for (int node = 1; node <= nodes; node++) {
        fmt::format_to(out, R"xml(<panorama id="node{0}">
            <input leveltileurl="tiles/node{0}/cf_%c/l_%l/c_%x/tile_%y.jpg" leveltilesize="510" overlap="1">
              <level width="4096" height="4096"/><level width="2048" height="2048"/><level width="1024" height="1024"/>
            </input><view fovmode="0" pannorth="0"><start pan="9.5" tilt="3.7" fov="62"/></view>
            <userdata title="Place {0}" tags="path|coast" latitude="56.9" longitude="-10.5" description="A place."/>
            <media><sound id="Sea" level="0.4"><source url="media/sea.ogg"/></sound></media><hotspots>)xml",
                       node);
        // Pans go up in steps of 18, from -180.5 for hotspot 0 to 162.5 for hotspot 19. Targets
        // wrap around at the last node: hotspot 1 of node 500 gives 501 % 500 + 1, so it leads to
        // {node2}. Hotspots 0, 4, 8 and so on open a picture instead.
        for (int hotspot = 0; hotspot < hotspotsOfEach; hotspot++)
            fmt::format_to(out, R"xml(<hotspot id="Point{0}" pan="{1}.5" tilt="-4.25" skinid="ht_node" title="To {2}"
                description="&lt;div class=&quot;ggmarkdown&quot;&gt;&lt;p&gt;Lit since &lt;strong&gt;1871&lt;/strong&gt;:
                two flashes, twelve seconds, two flashes.&lt;/p&gt;&lt;/div&gt;" url="{3}" target="-3.3/20.2/82.0"
                distance="9"/>)xml",
                           hotspot, hotspot * 18 - 180, (node + hotspot) % nodes + 1,
                           hotspot % 4 ? fmt::format("{{node{}}}", (node + hotspot) % nodes + 1) : "media/picture.jpg");
        text += "</hotspots></panorama>";
    }
    return text + "</tour>";
}

void ReadLargeTour(benchmark::State& state) {
    preferences.hotspotDistance.SetForThisRun(9);
    TourState::loadingXmlPath = "file:///tours/island/";
    std::string text = MakeTour(500, 20);
    for (auto _ : state) {
        Failure error = TourReader::Open(TourReader::Parse(text, {}), {});
        if (error) state.SkipWithError(error.ForLog().c_str());
    }
    state.counters["limit"] = 250;
}
BENCHMARK(ReadLargeTour)->Unit(benchmark::kMillisecond);

/// The main thread's part of opening a large tour.
void OpenLargeTour(benchmark::State& state) {
    TourState::loadingXmlPath = "file:///tours/island/";
    std::string text = MakeTour(500, 20);
    for (auto _ : state) {
        // Opening takes the parsed tour by move, so each round needs a fresh one. Resetting and
        // parsing are kept off the clock.
        state.PauseTiming();
        TourState::ResetTour();
        auto reading = TourReader::Parse(text, {});
        state.ResumeTiming();
        benchmark::DoNotOptimize(TourReader::Open(std::move(reading), {}));
    }
    state.counters["limit"] = 30;
}
BENCHMARK(OpenLargeTour)->Unit(benchmark::kMillisecond);

} // namespace
