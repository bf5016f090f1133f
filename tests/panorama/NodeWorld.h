/*
 * Provides the fixture for tests that open nodes of a small tour and wait for the viewer to
 * arrive. Its constructor sets the shared start state, then builds the cube holders, the camera
 * rig and the loader, and takes one step so that they are running before a test begins. A test
 * fills TourState::open and calls Opens().
 */
#pragma once

#include "engine/pointers/Pointers.h"
#include "engine/xr/Headset.h"
#include "foundation/language/LanguageTools.h"
#include "foundation/ports/Dialogs.h"
#include "foundation/ports/StartupFlags.h"
#include "foundation/ports/StateManager.h"
#include "panorama/CubeBuilder.h"
#include "panorama/LoadTourData.h"
#include "state/skin/SkinLoadState.h"
#include "support/FreshDevice.h"
#include "support/PlainTour.h"
#include "xr/devices/CameraRig.h"

#include <gtest/gtest.h>

namespace lumora {

struct ToldMessages : Dialogs {
    ToldMessages() { PlugIn(); }
    void ShowError(std::string_view, std::string_view title, float, std::function<void()> onOk, std::function<void()>,
                   std::string_view) override {
        titles.emplace_back(title);
        // Holds the latest message's answer, so a test can press its button by calling tryAgain.
        tryAgain = std::move(onOk);
    }
    std::vector<std::string> titles;
    std::function<void()> tryAgain;
};

/// A viewer, the node loader, and an open tour without nodes.
class NodeWorld : public testing::Test {
protected:
    NodeWorld() {
        LumoraConfig::Get().buildForBrand = XRDeviceBrand::Standalone;
        Preferences::Init();
        LanguageTools::Init();
        SplashController::splashFinished = true;
        SkinLoadState::MarkSkinLoadSettled(false);
        StateManager::appState = AppState::Tour;
        CubeBuilder::BuildHolders();
        rig = BuildCameraRig();
        Object::Create("TourManager").Add<LoadTourData>();
        world.Step();
    }
    ~NodeWorld() {
        // This state is static, so each test must leave it as it was for the next.
        ResetStartupFlags();
        SkinLoadState::ResetSkin();
        StateManager::Reset();
    }

    /// Opens a node; false if the viewer does not arrive there.
    bool Opens(const std::string& node, const std::string& targetPan = {}) {
        LoadTourData::OpenPanorama(node, targetPan);
        return Arrives(node);
    }
    bool Arrives(const std::string& node) {
        return world.StepUntil([&] {
            // The id alone is not enough: the node's extras must be loaded and the view faded in
            // before a test can look or click.
            return NodeState::currentNodeId == node && NodeState::extrasLoaded &&
                   StateManager::fadeState == FadeState::Visible;
        });
    }

    // Declared first, so it is built before the other members and destroyed after them.
    FreshDevice world;
    Pointers pointers;
    Headset headset;
    PlainTour tour;
    ToldMessages messages;
    CameraRig rig;
};

} // namespace lumora
