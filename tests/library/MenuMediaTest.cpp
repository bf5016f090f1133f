#include "library/LibraryWorld.h"
#include "media/sound/AudioManager.h"
#include "panorama/decor/FlareHandler.h"
#include "scripts/VRScript.h"
#include "support/Ears.h"

namespace lumora {

using MenuMediaTest = LibraryWorld;

TEST_F(MenuMediaTest, SplashAndMenuHaveTheirOwnSoundsAndFlaresAndATourHasNeither) {
    constexpr int ofSplash = 400, ofMenu = 900;
    WriteFile(content / "splash.wav", Tones({ofSplash}, 1));
    WriteFile(content / "menu.wav", Tones({ofMenu}, 1));
    WriteFile(content / "vr-settings.xml",
              "<settings><menu><sound id='Splash' url='splash.wav' loop='0'/><sound id='a' url='menu.wav' loop='0'/>"
              "<flare id='splash'/><flare id='sun' pan='10' tilt='20'/></menu></settings>");
    Object::Create("VRScript").Add<VRScript>();
    AudioManager::Build();
    Ears ears(world);
    auto flares = [] {
        std::string shining;
        for (FlareHandler* flare : World::Get().All<FlareHandler>())
            if (flare->ActiveAndEnabled()) shining += flare->GetObject().Name();
        return shining;
    };

    SplashController::splashFinished = false;
    OpenMenu();
    ASSERT_TRUE(ears.ComesToHear(ofSplash));
    EXPECT_LT(ears.Loudness(ofMenu), 0.01);
    EXPECT_EQ(flares(), "flare_splash_0");

    SplashController::splashFinished = true;
    SplashController::onSplashScreenFinished();
    ASSERT_TRUE(ears.ComesToHear(ofMenu));
    world.Run(6);
    EXPECT_LT(ears.Loudness(ofSplash), 0.01);
    EXPECT_EQ(flares(), "flare_menu_1");

    StateManager::appState = AppState::Tour;
    world.Run(0.5);
    EXPECT_LT(ears.Loudness(ofMenu), 0.01);
    EXPECT_EQ(flares(), "");
    StateManager::appState = AppState::Menu;
    EXPECT_TRUE(ears.ComesToHear(ofMenu));
}

} // namespace lumora
