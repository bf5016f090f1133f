#pragma once

#include "services/server/AppConfigManager.h"
#include "services/server/FeaturedToursManager.h"
#include "state/tour/TourLists.h"
#include "support/EditionServer.h"
#include "support/FreshDevice.h"

#include <gtest/gtest.h>

namespace lumora {

/// A device whose edition has a server.
struct ServedEdition : testing::Test {
    ServedEdition() {
        edition.appName = "Our App!";
        edition.useApiV2 = true;
        edition.serverUrlV2 = server.Address();
        edition.apiKey = EditionServer::key;
        Preferences::Init();
    }
    ~ServedEdition() override {
        TourLists::Reset();
        AppConfigManager::Reset();
        FeaturedToursManager::Reset();
    }

    /// Runs a routine to its end, on its own component.
    void Complete(Routine routine) {
        struct Host : Component {};
        RoutineHandle running = Object::Create("Host").Add<Host>().StartRoutine(std::move(routine));
        EXPECT_TRUE(world.StepUntil([&] { return !running.Running(); }, 60));
    }

    FreshDevice world;
    AppSettings& edition = Customization::Get().appSettings;
    EditionServer server{[clock = world.clock] { return clock->Wall(); }};
};

} // namespace lumora
