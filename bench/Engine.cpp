#include "BenchWorld.h"

#include <benchmark/benchmark.h>

using namespace lumora;

namespace {

struct Spinner : Component {
    float angle = 0;
    void Update() override { angle += static_cast<float>(Time::Delta()); }
};

struct Other : Component {};

/// A frame of objects that each have an Update.
void Updates(benchmark::State& state) {
    BenchWorld world;
    Object& parent = Object::Create("all");
    for (int i = 0; i < state.range(0); i++) Object::Create("one", parent).Add<Spinner>();
    world.Step();
    for (auto _ : state) world.Step();
    state.counters["limit"] = 1;
}
BENCHMARK(Updates)->Arg(10000)->Unit(benchmark::kMillisecond);

/// A frame in which routines wait for a time in the far future.
void WaitingRoutines(benchmark::State& state) {
    BenchWorld world;
    auto& host = Object::Create("host").Add<Spinner>();
    for (int i = 0; i < state.range(0); i++) host.StartRoutine([]() -> Routine { co_await Seconds(1e9); });
    world.Step();
    for (auto _ : state) world.Step();
    state.counters["limit"] = 0.1;
}
BENCHMARK(WaitingRoutines)->Arg(1000)->Unit(benchmark::kMillisecond);

/// Objects that are created and destroyed within a frame.
void MakeAndDestroy(benchmark::State& state) {
    BenchWorld world;
    for (auto _ : state) {
        Object& parent = Object::Create("all");
        for (int i = 0; i < state.range(0); i++) Object::Create("one", parent).Add<Spinner>();
        world.Step();
        parent.Destroy();
        world.Step();
    }
}
BENCHMARK(MakeAndDestroy)->Arg(1000)->Unit(benchmark::kMillisecond);

/// Finds all components of a type among objects that mostly have others.
void LookUp(benchmark::State& state) {
    BenchWorld world;
    Object& parent = Object::Create("all");
    for (int i = 0; i < state.range(0); i++) Object::Create("one", parent).Add<Spinner>();
    parent.Add<Other>();
    for (auto _ : state) benchmark::DoNotOptimize(parent.GetAllBelow<Other>(true));
}
BENCHMARK(LookUp)->Arg(10000)->Unit(benchmark::kMillisecond);

/// World matrices of a moving tree, ten levels deep.
void MovingTree(benchmark::State& state) {
    BenchWorld world;
    Object& root = Object::Create("root");
    std::vector<Object*> leaves;
    for (int i = 0; i < 100; i++) {
        Object* object = &root;
        for (int depth = 0; depth < 10; depth++) object = &Object::Create("part", *object);
        leaves.push_back(object);
    }
    float angle = 0;
    for (auto _ : state) {
        root.SetLocalRotation(Euler(0, angle += 1, 0));
        for (Object* leaf : leaves) benchmark::DoNotOptimize(leaf->WorldMatrix());
    }
}
BENCHMARK(MovingTree)->Unit(benchmark::kMillisecond);

} // namespace
