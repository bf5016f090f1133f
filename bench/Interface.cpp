#include "engine/ui/Interface.h"
#include "BenchPlayer.h"
#include "engine/graphics/Renderer.h"
#include "engine/scene/World.h"
#include "engine/ui/Graphic.h"

#include <benchmark/benchmark.h>

using namespace lumora;

namespace {

/// 500 plates on the screen, 200 of them with a word. There is no display, so that only our own work is measured.
struct FullScreen {
    World world;
    Renderer renderer;
    Pointers pointers;
    Interface interface;
    std::vector<Rectangle*> plates;
    std::vector<Label*> labels;

    FullScreen() {
        Rectangle& canvas = Canvas::CreateOnScreen("Canvas");
        for (int i = 0; i < 500; i++) {
            Rectangle& plate = Rectangle::Create("Plate", canvas, {48, 24});
            plate.SetPosition({50 * (i % 25) - 600, 30 * (i / 25) - 300});
            plate.GetObject().Add<Plate>().SetRadius(12).SetBorder(1, Colour(1)).SetShadow(2, 8, {0, 0, 0, 0.4f});
            plates.push_back(&plate);
            if (i >= 200) continue;
            auto& label = Rectangle::Create("Label", plate).Fill().GetObject().Add<Label>();
            label.SetText("Some words " + std::to_string(i));
            labels.push_back(&label);
        }
        world.Step();
    }
};

void QuietInterface(benchmark::State& state) {
    FullScreen screen;
    for (auto _ : state) screen.world.Step();
    state.counters["limit"] = 0.2;
}
BENCHMARK(QuietInterface)->Unit(benchmark::kMillisecond);

/// One colour and one position change in every frame, as they do under a pointer.
void LivelyInterface(benchmark::State& state) {
    FullScreen screen;
    int frame = 0;
    for (auto _ : state) {
        float time = float(++frame % 100) / 100;
        screen.plates[7]->GetObject().Get<Plate>()->SetTint(Colour(time));
        screen.plates[9]->SetPosition({time * 100, 0});
        screen.world.Step();
    }
    state.counters["limit"] = 2;
}
BENCHMARK(LivelyInterface)->Unit(benchmark::kMillisecond);

/// A hundred marks around the viewer, each on its own canvas, seen by both eyes.
void MarksInTheWorld(benchmark::State& state) {
    World world;
    Renderer renderer;
    Pointers pointers;
    Interface interface;
    for (int eye = 0; eye < 2; eye++) Object::Create("Eye").Add<Camera>();
    for (int i = 0; i < 100; i++) {
        Rectangle& mark = Canvas::CreateInWorld("Mark", {60, 60}, 0.0142f);
        mark.GetObject().SetLocalPosition(PanTiltPoint(float(i) * 3.6f, 0, 9));
        mark.GetObject().SetLocalRotation(Euler(0, float(i) * -3.6f, 0));
        Rectangle::Create("Disc", mark, {56, 56}).GetObject().Add<Plate>().SetRadius(28);
        Rectangle::Create("Icon", mark, {28, 28}).GetObject().Add<Label>().SetText("!");
        Rectangle::Create("Ring", mark, {76, 76}).GetObject().Add<Ring>().SetThickness(5);
        Rectangle::Create("Title", mark, {200, 44}).GetObject().Add<Label>().SetText("A place to go");
    }
    for (auto _ : state) world.Step();
    state.counters["limit"] = 1;
}
BENCHMARK(MarksInTheWorld)->Unit(benchmark::kMillisecond);

/// Seconds for a frame with so many canvases of the same order on the screen. A skin has one for each outer element.
double FrameWithCanvases(int count) {
    World world;
    Renderer renderer;
    Pointers pointers;
    Interface interface;
    Object& skin = Object::Create("Skin");
    for (int i = 0; i < count; i++) Canvas::CreateOnScreen("Canvas", 0, &skin);
    return Median(FramesUntil([frames = 0]() mutable { return ++frames > 20; }));
}

/// 8,000 canvases compared with 800.
void CanvasesOnScreen(benchmark::State& state) {
    for (auto _ : state) state.counters["ratio"] = FrameWithCanvases(8000) / FrameWithCanvases(800);
    state.counters["limit"] = 15;
}
BENCHMARK(CanvasesOnScreen)->Iterations(1);

/// Every text on the screen changes.
void NewTexts(benchmark::State& state) {
    FullScreen screen;
    int frame = 0;
    for (auto _ : state) {
        frame++;
        for (Label* label : screen.labels) label->SetText("Other words " + std::to_string(frame % 100));
        screen.world.Step();
    }
    state.counters["limit"] = 10;
}
BENCHMARK(NewTexts)->Unit(benchmark::kMillisecond);

} // namespace
