#include "BenchPlayer.h"
#include "SmallServer.h"
#include "foundation/ports/EventManager.h"
#include "hotspots/HotspotVR.h"
#include "images/ImageView.h"
#include "state/tour/NodeObjects.h"

#include <benchmark/benchmark.h>

using namespace lumora;

namespace {

/// The median counts, because other work on the machine can disturb single rounds.
constexpr int rounds = 5;

double Longest(const std::vector<double>& frames) { return std::ranges::max(frames); }

std::vector<double> FramesOf(double seconds) {
    return FramesUntil([end = Time::Real() + seconds] { return Time::Real() > end; });
}

/// The whole program shows pictures from a web server.
class PictureShow {
public:
    double animatedFrame = 0, longestAnimatedFrame = 0, longestPhotographFrame = 0, memory = 0;

    /// Measured once, for all figures.
    static const PictureShow& Get() {
        static PictureShow show;
        return show;
    }

private:
    PictureShow() {
        std::filesystem::create_directories(folder);
        Make("still.png", "512x512", "-frames:v 1");
        Make("moving.gif", "512x512", "-frames:v 50");
        Make("popup.png", "1024x768", "-frames:v 1 -vf noise=alls=20");
        Make("photograph.jpg", "6000x4000", "-frames:v 1 -vf noise=alls=20 -q:v 3");
        {
            SmallServer server(folder);
            address = server.Address();
            BenchPlayer player;
            OpenPopups();
            OpenPhotographs();
            PlayAnimations();
        }
        std::filesystem::remove_all(folder);
    }

    void Make(const char* name, const char* size, const char* how) const {
        auto command = fmt::format("ffmpeg -v error -y -f lavfi -i testsrc2=s={}:r=25 {} '{}'", size, how,
                                   (folder / name).string());
        if (std::system(command.c_str()) != 0) throw std::runtime_error("ffmpeg makes no pictures");
    }

    /// A new address on each call, so that no picture is shared or cached.
    std::string Fresh(const char* name) { return fmt::format("{}{}?{}", address, name, asked++); }

    /// Opens and closes a pop-up picture at a mark, and returns all frame times.
    std::vector<double> PopUp(const char* name) {
        HotspotVR& mark = *NodeObjects::All<HotspotVR>().front();
        mark.x_mode = &HotspotModes::image;
        mark.x_url = Fresh(name);
        std::optional<bool> shown;
        Subscription listening = EventManager::onMediaShown.Add([&](Object&, bool came) { shown = came; });
        // Clicks in the middle of a frame, as a viewer would.
        Subscription clicking = World::Get().At(Stage::Pointers, [&] {
            if (!shown && !mark.IsOpen()) mark.MyClick();
            if (shown && mark.IsOpen()) mark.Close();
        });
        auto frames = FramesUntil([&] { return shown && !mark.IsOpen(); });
        if (!*shown) throw std::runtime_error(fmt::format("{} is not shown", name));
        return frames;
    }

    void OpenPopups() {
        PopUp("popup.png");
        double before = ResidentBytes();
        for (int i = 0; i < 200; i++) PopUp("popup.png");
        memory = (ResidentBytes() - before) /
                 (AnimImageService::kByteCacheCeilingBytes + AnimImageService::kResidentCeilingBytes);
    }

    void OpenPhotographs() {
        std::vector<double> ratios;
        for (int round = 0; round < rounds; round++) {
            auto frames = PopUp("photograph.jpg");
            ratios.push_back(Longest(frames) / Median(frames));
        }
        longestPhotographFrame = Median(ratios);
    }

    /// Measures from the moment at which all ten are visible, which includes the decoding of their later frames.
    std::vector<double> ShowTen(const char* name) {
        Rectangle& canvas = Canvas::CreateOnScreen("Pictures");
        int shown = 0;
        for (int i = 0; i < 10; i++) {
            Rectangle& place = Rectangle::Create(fmt::format("Picture{}", i), canvas, glm::vec2(240));
            place.SetPosition({250 * (i % 5 - 2), i < 5 ? 125 : -125});
            place.GetObject().Add<ImageView>().Load({Address::OfProgram(Fresh(name))},
                                                    [&](auto& image) { shown += bool(image); });
        }
        FramesUntil([&] { return shown == 10; });
        auto frames = FramesOf(3);
        canvas.GetObject().Destroy();
        return frames;
    }

    void PlayAnimations() {
        std::vector<double> medians, longest;
        for (int round = 0; round < rounds; round++) {
            double still = Median(ShowTen("still.png"));
            auto frames = ShowTen("moving.gif");
            medians.push_back(Median(frames) / still);
            longest.push_back(Longest(frames) / still);
        }
        animatedFrame = Median(medians);
        longestAnimatedFrame = Median(longest);
    }

    Path folder = std::filesystem::temp_directory_path() / fmt::format("lumora-pictures-{}", getpid());
    std::string address;
    int asked = 0;
};

void Judge(benchmark::State& state, double limit, double PictureShow::*figure) {
    for (auto _ : state) try {
            state.counters["ratio"] = PictureShow::Get().*figure;
        } catch (const std::exception& error) {
            state.SkipWithError(error.what());
        }
    state.counters["limit"] = limit;
}

/// The median frame with ten animations of 512 x 512, compared with ten still pictures. The animations are so long that
/// half of them are streamed.
void PictureAnimations(benchmark::State& state) { Judge(state, 1.5, &PictureShow::animatedFrame); }
BENCHMARK(PictureAnimations)->Iterations(1);

void PictureAnimationsLongestFrame(benchmark::State& state) { Judge(state, 3, &PictureShow::longestAnimatedFrame); }
BENCHMARK(PictureAnimationsLongestFrame)->Iterations(1);

/// The longest frame while a photograph of 24 megapixels opens, compared with the median frame.
void PictureHugeLongestFrame(benchmark::State& state) { Judge(state, 3, &PictureShow::longestPhotographFrame); }
BENCHMARK(PictureHugeLongestFrame)->Iterations(1);

/// The growth of the process after 200 pop-ups, compared with the memory limits for files and for frames.
void PictureMemory(benchmark::State& state) { Judge(state, 1.05, &PictureShow::memory); }
BENCHMARK(PictureMemory)->Iterations(1);

} // namespace
