#pragma once

#include "engine/base/Clock.h"
#include "engine/graphics/Renderer.h"
#include "engine/scene/World.h"

namespace lumora {

/// A world whose frames take a sixtieth of a second of game time.
struct BenchWorld {
    std::shared_ptr<ManualClock> clock = std::make_shared<ManualClock>();
    std::unique_ptr<World> world;
    BenchWorld() {
        Time::SetSource(clock);
        world = std::make_unique<World>();
    }
    ~BenchWorld() {
        world.reset();
        Time::SetSource(nullptr);
    }
    void Step() {
        clock->Advance(1.0 / 60);
        Renderer::Forget(); // each frame is drawn, though nothing may have changed
        world->Step();
    }
};

} // namespace lumora
