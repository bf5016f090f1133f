/*
 * Builds the program around a two-panorama tour that lies in storage and is served over HTTP as
 * well. The constructor sets up settings and storage first and writes the tour after, since its
 * folder lies under the storage path. Tests then start a scene, act through simulated keys and
 * pointer, and step the world until a condition holds. Static state is reset on destruction, so
 * the next test doesn't inherit it.
 */
#pragma once

#include "app/Player.h"
#include "engine/graphics/Renderer.h"
#include "engine/pointers/Pointers.h"
#include "engine/ui/Interface.h"
#include "foundation/language/LanguageTools.h"
#include "foundation/ports/EventManager.h"
#include "foundation/ports/StartupFlags.h"
#include "foundation/ports/StateManager.h"
#include "state/tour/NodeState.h"
#include "state/tour/TourLists.h"
#include "state/tour/TourState.h"
#include "support/FreshDevice.h"
#include "support/ScriptedHeadset.h"
#include "support/WebServer.h"
#include "tour/TourManager.h"
#include "ui/dialogs/ErrorManager.h"

#include <gtest/gtest.h>

namespace lumora {

/// The whole program without its window. A small tour is on a web server and in the folder for tours.
struct PlayerTest : testing::Test {
    /// Without a device, the headset is the one in `script`.
    explicit PlayerTest(std::shared_ptr<HeadsetDevice> device = nullptr) : headset(device ? device : script) {
        Customization::Get().Load("lumora");
        Customization::Get().appSettings.allowNetworking = false;
        StorageManager::Init({.shared = (world.folder / "home").string()});
        Preferences::Init();
        LanguageTools::Init();
        StartupSequence::firstPhaseDone = true;

        std::string faces;
        // All six faces, tile0url to tile5url, name the same 8 by 8 image, which matches the
        // tilesize of 8.
        for (int face = 0; face < 6; face++) faces += fmt::format(" tile{}url='face.png'", face);
        std::string input = "<input tilesize='8'" + faces + "/>";
        tourXml = "<tour start='a' title='Small'><panorama id='a'>" + input +
                  "</panorama><panorama id='b'><userdata title='The other place'/>" + input + "</panorama></tour>";
        Path folder = StorageManager::internalStoragePath + "small";
        WriteFile(folder / "pano.xml", tourXml);
        WriteFile(folder / "face.png", EncodePng(Image(8, 8)));
        server.ServeFolder(folder);
    }
    // These states are static and would outlive the fixture. The body runs before the members are
    // destroyed, so world and server still exist here.
    ~PlayerTest() override {
        ResetStartupFlags();
        StateManager::Reset();
        NodeState::Reset();
        TourState::Reset();
        TourLists::Reset();
    }

    void Start(const std::string& tour) {
        Player::BuildScene(tour);
        world.Run(4.5);
    }
    bool Shows(const std::string& node) {
        return world.StepUntil([&] {
            return StateManager::IsTour() && NodeState::currentNodeId == node && NodeState::extrasLoaded &&
                   StateManager::fadeState == FadeState::Visible;
        });
    }
    /// Whether a tour begins anew by this, and shows this node.
    bool Begins(const std::function<void()>& open, const std::string& node) {
        int begun = 0;
        // Subscribing before open() also counts a start raised inside that call. Without the
        // count, Shows could pass at once when the node is already on view.
        Subscription counting = EventManager::onTourStart.Add([&] { begun++; });
        open();
        return world.StepUntil([&] { return begun > 0; }) && Shows(node);
    }
    /// Waits for the next message and returns all its words.
    std::string Message() {
        if (!world.StepUntil([] { return ErrorManager::The().IsShowing(); })) return "no message";
        world.Run(1.5);
        std::string words;
        for (Label* label : ErrorManager::The().GetObject().GetAllBelow<Label>(false)) words += label->Text();
        return words;
    }
    void Escape() {
        world.input.Press(Key::Escape);
        // One step with the key down lets a frame see the press before the release.
        world.Step();
        world.input.Release(Key::Escape);
        world.Run(0.5);
    }
    /// Waits for a button with these words and clicks it.
    void Click(std::string_view words) {
        std::optional<glm::vec2> place;
        // On failure ASSERT_TRUE leaves Click only, and the calling test goes on. Labels are
        // gathered anew on each try, and if several match, the last one wins.
        ASSERT_TRUE(world.StepUntil([&] {
            for (Label* label : World::Get().All<Label>())
                if (auto* button = label->GetObject().GetAbove<Selectable>(false); button && label->Text() == words)
                    place = pointers.MiddleOf(button->GetObject());
            return place.has_value();
        })) << words;
        world.input.MoveMouse(*place);
        world.Run(0.3);
        world.input.Press();
        world.Step();
        world.input.Release();
        world.Run(0.3);
    }
    TourManager& Session() { return TourManager::The(); }

    WebServer server;
    FreshDevice world;
    Renderer renderer;
    Pointers pointers;
    Interface interface;
    // Must stand before headset: members are initialised in this order, and the constructor hands
    // script to headset.
    std::shared_ptr<ScriptedHeadset> script = std::make_shared<ScriptedHeadset>();
    Headset headset;
    std::string tourXml;
};

} // namespace lumora
