#include "media/sound/LoadAudio.h"

#include "foundation/ports/StateManager.h"
#include "support/Ears.h"
#include "support/FreshDevice.h"
#include "support/WebServer.h"

#include <gtest/gtest.h>

namespace lumora {

TEST(LoadAudio, AMenusSoundFromTheWebIsThereWithoutTheWebAtTheNextStart) {
    FreshDevice world;
    WebServer server;
    server.Serve("/menu.wav", {.body = Tones({500}, 1)});
    StateManager::appState = AppState::Menu;
    for (int start = 0; start < 2; start++) {
        Ears ears(world);
        Object& object = Object::Create("Music");
        auto& sound = object.Add<LoadAudio>();
        sound.audioUrl = server.Address("/menu.wav");
        sound.playInMenu = true;
        EXPECT_TRUE(ears.ComesToHear(500)) << start;
        object.Destroy();
        world.Step();
        server.Serve("/menu.wav", {.status = 500});
    }
    StateManager::Reset();
}

TEST(LoadAudio, AToursSoundThatComesInTheMenuBeginsAfterwardsEvenIfItWasHiddenMeanwhile) {
    FreshDevice world;
    WebServer server;
    server.Serve("/hum.wav", {.body = Tones({500}, 1)});
    StateManager::appState = AppState::Menu;
    Object& object = Object::Create("Hum");
    auto& sound = object.Add<LoadAudio>();
    sound.audioUrl = server.Address("/hum.wav");
    sound.playOnLoad = true;
    world.Step();
    object.SetActive(false);
    world.Step();
    object.SetActive(true);
    ASSERT_TRUE(world.StepUntil([&] { return object.Get<SoundSource>()->IsReady(); }));
    Ears ears(world);
    EXPECT_EQ(ears.Loudness(500), 0);
    StateManager::appState = AppState::Tour;
    EXPECT_TRUE(ears.ComesToHear(500));
    StateManager::Reset();
}

} // namespace lumora
