#include "BenchPlayer.h"
#include "engine/base/Files.h"
#include "engine/graphics/Image.h"
#include "skin/SkinGlobals.h"
#include "skin/elements/SkinElement.h"
#include "skin/reading/SkinLoader.h"
#include "skin/types/SkinElementScrollArea.h"
#include "state/skin/SkinEvents.h"
#include "state/skin/SkinLoadState.h"
#include "state/skin/SkinPlaceholders.h"
#include "state/tour/TourState.h"

#include <benchmark/benchmark.h>

using namespace lumora;

namespace {

/// A strip in which eight thumbnails are visible at a time, each with a frame and a title.
constexpr std::string_view stripSkin = R"(<skin><version>5</version><elements>
<element><id>strip</id><type>scrollarea</type><width>1024</width><height>90</height><alpha>1</alpha><visible>1</visible>
 <innerwidthunit>auto</innerwidthunit><innerheightunit>auto</innerheightunit><horscrollbar>auto</horscrollbar>
 <scrollbarswidth>8</scrollbarswidth>
 <element><id>nodes</id><type>cloner</type><width>128</width><height>80</height><alpha>1</alpha><visible>1</visible>
  <clonersource>nodes</clonersource><clonerdirection>horizontal</clonerdirection>
  <element><id>thumb</id><type>nodeimage</type><width>120</width><height>80</height><alpha>1</alpha><visible>1</visible>
   <lazyloading>1</lazyloading><imageformat>0</imageformat>
   <element><id>title</id><type>text</type><width>120</width><height>20</height><alpha>1</alpha><visible>1</visible>
    <text>$(unode)</text><borderwidth>1</borderwidth></element>
  </element></element></element></elements></skin>)";

struct StripTrial {
    double shortFrame = 0, longFrame = 0, loaded = 0;

    static const StripTrial& Get() {
        static StripTrial trial;
        return trial;
    }

private:
    StripTrial() {
        BenchPlayer player;
        Path folder = Folders::Data() / "strip";
        std::filesystem::create_directories(folder / "images");
        Image picture(120, 80);
        std::ranges::fill(picture.pixels, 255);
        for (int node = 0; node < 500; node++)
            WriteFile(folder / fmt::format("images/thumb_n{}.png", node), EncodePng(picture));
        TourState::SetTour(Address::OfTour("file://" + folder.string() + "/pano.xml"));

        // In turns, so that other work on the machine slows both down alike.
        std::vector<double> shorts, longs;
        for (int round = 0; round < 5; round++) {
            shorts.push_back(Scroll(20));
            longs.push_back(Scroll(500));
        }
        shortFrame = Median(shorts), longFrame = Median(longs);
        for (auto& thumb : SkinGlobals::ElementsWithId("thumb"))
            loaded += thumb->elementComponent->GetPictureState() == SkinElementSubComponent::PictureState::Shown;
        if (loaded == 0) throw std::runtime_error("no thumbnail is shown");
    }

    /// The median frame while the strip scrolls through the first twenty thumbnails.
    static double Scroll(int nodes) {
        SkinGlobals::ResetSkin();
        SkinEvents::Reset();
        SkinPlaceholders::nodeOrder.clear();
        for (int node = 0; node < nodes; node++) SkinPlaceholders::nodeOrder.push_back(fmt::format("n{}", node));
        SkinLoader::Load({.xml = std::string(stripSkin)});
        FramesUntil([] { return !SkinLoadState::skinLoading; });
        SkinEvents::RunSkin();
        World::Get().Step();
        ScrollView& view = SkinGlobals::ElementsWithId("strip").at(0)->Get<SkinElementScrollArea>()->View();
        return Median(FramesUntil([&view, way = 0.0f]() mutable {
            view.Content()->SetPosition({-(way += 12), 0});
            view.onScrolled(view.Normalised());
            return way > 12 * 128;
        }));
    }
};

/// A frame while 500 thumbnails are scrolled, compared with 20.
void SkinStripScrolling(benchmark::State& state) {
    Judge<StripTrial>(state, 1.3, [](auto& trial) { return trial.longFrame / trial.shortFrame; });
}
BENCHMARK(SkinStripScrolling)->Iterations(1);

/// The number of pictures that were loaded, compared with the 20 that were visible.
void SkinStripLoading(benchmark::State& state) {
    Judge<StripTrial>(state, 1.3, [](auto& trial) { return trial.loaded / 20; });
}
BENCHMARK(SkinStripLoading)->Iterations(1);

} // namespace
