#pragma once

#include "engine/graphics/Renderer.h"
#include "engine/text/Fonts.h"
#include "engine/ui/Interface.h"
#include "foundation/LanguageTools.h"
#include "foundation/StartupFlags.h"
#include "support/FreshDevice.h"

#include <gtest/gtest.h>

namespace lumora {

/// The program's interface with the house's edition, after the start, on a screen of 1280 by 720.
struct InterfaceWorld : testing::Test {
    InterfaceWorld() {
        Folders::SetAssets(LUMORA_ASSETS);
        Customization::Get().Load("lumora");
        Preferences::Init();
        LanguageTools::Init();
        SplashController::splashAndFadeFinished = true;
    }
    ~InterfaceWorld() override { ResetStartupFlags(); }

    FreshDevice world;
    Renderer renderer;
    Pointers pointers;
    Interface interface;

    /// Moves the mouse to the middle of something, and clicks.
    void Click(const Object& target) {
        Point(target);
        world.input.Press();
        world.Step();
        world.input.Release();
        world.Step();
    }
    void Point(const Object& target) {
        auto middle = pointers.MiddleOf(target);
        ASSERT_TRUE(middle) << target.ScenePath();
        world.input.MoveMouse(*middle);
        world.Step();
    }
    void Press(Key key) {
        world.input.Press(key);
        world.Step();
        world.input.Release(key);
        world.Step();
    }
};

} // namespace lumora
