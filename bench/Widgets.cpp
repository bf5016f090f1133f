/*
 * Measures what a step of the world costs with a screen of buttons, first under a resting mouse
 * and then with arrow keys. Both benchmarks build the same screen and drive it through scripted
 * input, which they change between steps. The number of buttons comes from the argument at
 * registration.
 */
#include "BenchWorld.h"

#include "engine/graphics/Display.h"
#include "engine/ui/Interface.h"
#include "engine/ui/Widgets.h"

#include <benchmark/benchmark.h>

using namespace lumora;

namespace {

/// A screen full of buttons with the mouse on one of them.
struct ButtonScreen : BenchWorld {
    explicit ButtonScreen(int count) {
        Input::SetSource(input);
        Display::Resize(1280, 720);
        for (int i = 0; i < count; i++) {
            // Twenty buttons to a row: button 45 is in column 5 of row 2, at (300, 60). With 400
            // buttons the grid takes 1190 by 595, which fits the display.
            glm::vec2 corner(i % 20 * 60, i / 20 * 30);
            Rectangle& place = Rectangle::Create(fmt::format("Button-{}", i), screen).Pin({0, 0}, corner, {50, 25});
            Plate& plate = place.GetObject().Add<Plate>();
            place.GetObject().Add<Button>().AddColours(plate, {});
        }
        // The mouse is placed and one step made here, so the first step with new buttons is not
        // timed.
        input->MoveMouse({30, 15});
        Step();
    }
    std::shared_ptr<ScriptedInput> input = std::make_shared<ScriptedInput>();
    Pointers pointers;
    Interface interface;
    Rectangle& screen = Canvas::CreateOnScreen("Screen");
};

void PointAtButtons(benchmark::State& state) {
    ButtonScreen screen(int(state.range(0)));
    for (auto _ : state) screen.Step();
    state.counters["limit"] = 0.5;
}
BENCHMARK(PointAtButtons)->Arg(400)->Unit(benchmark::kMillisecond);

/// The cost of an arrow key.
void MoveSelection(benchmark::State& state) {
    ButtonScreen screen(int(state.range(0)));
    Key key = Key::Right;
    // One round is two steps, so the limit covers press and release together. The direction
    // alternates so that the presses do not all push the same way.
    for (auto _ : state) {
        screen.input->Press(key);
        screen.Step();
        screen.input->Release(key);
        screen.Step();
        key = key == Key::Right ? Key::Left : Key::Right;
    }
    state.counters["limit"] = 3;
}
BENCHMARK(MoveSelection)->Arg(400)->Unit(benchmark::kMillisecond);

} // namespace
