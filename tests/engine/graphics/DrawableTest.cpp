#include "engine/graphics/Drawable.h"
#include "engine/graphics/Renderer.h"
#include "support/TestWorld.h"

#include <gtest/gtest.h>

namespace lumora {

TEST(DrawableTest, WhatIsDestroyedIsNotDrawnAgain) {
    struct Counter : Drawable {
        int& pictures;
        explicit Counter(int& pictures) : pictures(pictures) {}
        void Collect(const Camera&, DrawList&) override { pictures++; }
    };
    TestWorld world;
    Renderer renderer;
    Object::Create("camera").Add<Camera>();
    Object& thing = Object::Create("thing");
    int pictures = 0;
    thing.Add<Counter>(pictures);
    world.Step();
    thing.Destroy();
    world.Step();
    EXPECT_EQ(pictures, 1);
}

} // namespace lumora
