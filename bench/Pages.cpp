/*
 * Measures what an idle web page adds to a frame. The page and a plain picture with the page's own
 * texture lie in the same place, and only one of them is active at a time. PageAgainstPicture
 * switches between them and compares the medians, while the benchmark around it keeps the display
 * open.
 */
#include "BenchWorld.h"

#include "engine/base/Workers.h"
#include "engine/graphics/Display.h"
#include "engine/graphics/Renderer.h"
#include "engine/pointers/Pointers.h"
#include "engine/ui/Interface.h"
#include "engine/web/WebView.h"

#include <GLES3/gl3.h>
#include <benchmark/benchmark.h>

#include <chrono>
#include <unistd.h>

using namespace lumora;

namespace {

/// The median frame with an idle web page, compared with one that shows only a picture of that page. Measured in turns.
double PageAgainstPicture() {
    using Clock = std::chrono::steady_clock;
    BenchWorld bench;
    Renderer renderer;
    Pointers pointers;
    Interface interface;
    Rectangle& place = Rectangle::Create("Place", Canvas::CreateOnScreen("Canvas"), {1000, 660});
    WebView& view = WebView::Create("Page", place);
    auto& picture = Rectangle::Create("Picture", place).Fill().GetObject().Add<Picture>();
    view.Load(Address::OfProgram("http://localhost/"), "<h1>A page at rest</h1>");
    // Gives posted work up to two thirds of a second to finish, so that neither loading nor
    // switching falls into the measured frames.
    auto settle = [&] {
        for (int frame = 0; frame < 40; frame++, bench.Step()) WaitForPosted(1.0 / 60);
    };
    // Gives up after 60 such waits, or 2,400 frames.
    for (int tries = 0; !view.GetPicture().GetTexture(); settle())
        if (++tries > 60) throw std::runtime_error("the page does not come");
    // With the same texture both draw the same image, and the difference is the work of the page
    // itself.
    picture.SetTexture(view.GetPicture().GetTexture());

    std::vector<double> seconds[2];
    for (int round = 0; round < 6; round++) {
        // Odd rounds show the page, so seconds[1] belongs to it and seconds[0] to the picture,
        // with 300 frames each.
        bool withPage = round % 2;
        view.GetObject().SetActive(withPage);
        picture.GetObject().SetActive(!withPage);
        settle();
        for (int frame = 0; frame < 100; frame++) {
            auto began = Clock::now();
            bench.Step();
            // Waits until the graphics commands are carried out, so that drawing counts and not
            // just issuing the commands.
            glFinish();
            seconds[withPage].push_back(std::chrono::duration<double>(Clock::now() - began).count());
        }
    }
    for (auto& times : seconds) std::ranges::sort(times);
    return seconds[1][seconds[1].size() / 2] / seconds[0][seconds[0].size() / 2];
}

void PageAtRest(benchmark::State& state) {
    Path folder = std::filesystem::temp_directory_path() / fmt::format("lumora-pages-{}", getpid());
    Folders::SetData(folder);
    Display::Open({.offscreen = true, .width = 1280, .height = 720});
    for (auto _ : state) state.counters["ratio"] = PageAgainstPicture();
    state.counters["limit"] = 1.2;
    // The world and the page are local to the function above and are gone before the display
    // closes.
    Display::Close();
    std::filesystem::remove_all(folder);
}
BENCHMARK(PageAtRest)->Iterations(1);

} // namespace
