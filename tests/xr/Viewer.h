#pragma once

#include "engine/graphics/Display.h"
#include "engine/pointers/Pointers.h"
#include "engine/ui/Canvas.h"
#include "engine/ui/Graphic.h"
#include "engine/ui/Interface.h"
#include "foundation/ports/StartupFlags.h"
#include "foundation/ports/StateManager.h"
#include "foundation/preferences/Preferences.h"
#include "state/tour/NodeState.h"
#include "support/FreshDevice.h"
#include "support/ScriptedHeadset.h"
#include "support/TestPaths.h"
#include "xr/devices/XRManager.h"

#include <gtest/gtest.h>

namespace lumora {

/// A viewer in an empty world with a screen of 800 by 600 pixels. A headset is available.
class Viewer {
public:
    Viewer() : Viewer(std::make_shared<ScriptedHeadset>()) {}
    explicit Viewer(std::shared_ptr<ScriptedHeadset> given) : script(std::move(given)) {
        Folders::SetAssets(TestPaths::assets);
        Display::Resize(800, 600);
        LumoraConfig::Get().buildForBrand = XRDeviceBrand::Standalone;
        Preferences::Init();
        StateManager::appState = AppState::Tour;
        rig = BuildCameraRig();
        device.Step();
    }
    ~Viewer() {
        StateManager::Reset();
        NodeState::Reset();
        ResetStartupFlags();
    }

    FreshDevice device;
    Pointers pointers;
    Interface interface;
    std::shared_ptr<ScriptedHeadset> script;
    Headset headset{script};
    CameraRig rig;
};

} // namespace lumora
