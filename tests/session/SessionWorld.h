/*
 * Sets up a station that hosts a session through the real network manager, for tests in which
 * light visitors join over its port. The constructor fills in settings and builds the managers and
 * the session before it starts the host; the destructor stops the host and then resets the skin
 * variables. Tests get a visitor from Join, look up the matching player on the station with User,
 * and wait with Until, which moves the visitors and the world on together.
 */
#pragma once

#include "learning/quiz/QuizManager.h"
#include "library/LibraryWorld.h"
#include "media/films/SkyboxVideoManager.h"
#include "panorama/decor/AttentionArrows.h"
#include "panorama/decor/GUIArrows.h"
#include "scripts/VRScript.h"
#include "session/LiveView.h"
#include "session/RemoteControl.h"
#include "session/SessionScene.h"
#include "session/StartNetwork.h"
#include "session/joining/CustomNetworkManager.h"
#include "state/skin/SkinVariables.h"
#include "support/LightVisitor.h"
#include "tour/TourManager.h"

namespace lumora {

/// The guide's station, with visitors that have no world of their own.
struct SessionWorld : LibraryWorld {
    SessionWorld() {
        Customization::Get().appSessionSettings.broadcastAddress = "127.0.0.1";
        Customization::Get().appSettings.projectCode = "School";
        preferences.legacyRemoteWarning.SetForThisRun(false);
        preferences.autoConnect.SetForThisRun(false);
        Object::Create("VRScript").Add<VRScript>();
        AttentionArrows::Build().GetObject().Add<GUIArrows>();
        MainMenu::Build();
        QuizManager::Build();
        TourManager::Build();
        SkyboxVideoManager::Build();
        BuildSession();
        world.Run(0.1);
        // Port 0 names no fixed port, so Come asks the manager for the port it has to connect to.
        EXPECT_TRUE(Manager().StartHost(0));
        world.Run(0.1);
    }
    ~SessionWorld() override {
        Manager().StopHost();
        SkinVariables::Reset();
    }

    static CustomNetworkManager& Manager() { return CustomNetworkManager::The(); }
    static RemoteControl& Control() { return RemoteControl::The(); }
    // Dereferences the local player, so it can only be used once the host has started.
    static PlayerScript& Host() { return *Control().localPlayer; }
    // Can be null as long as the station has no player for this id, which is why Join waits for
    // it.
    static PlayerScript* User(const LightVisitor& visitor) { return Control().GetPlayerScript(visitor.id); }

    // The project code equals the one that the constructor gives the station.
    static LightVisitor::Request Ask(std::string name, std::string serial = "S-1") {
        return {.authUsername = std::move(name), .authProjectCode = "School", .authSerial = std::move(serial)};
    }
    std::unique_ptr<LightVisitor> Come(LightVisitor::Request request) {
        return std::make_unique<LightVisitor>(Manager().Port(), std::move(request));
    }
    /// Lets a visitor join the session.
    std::unique_ptr<LightVisitor> Join(std::string name, std::string serial = "S-1") {
        auto visitor = Come(Ask(std::move(name), std::move(serial)));
        // The id alone is not enough, since tests dereference User(*visitor) right after joining.
        // A timeout is recorded as a failure, but the visitor is still returned.
        EXPECT_TRUE(Until([&] { return visitor->id && User(*visitor); }, {visitor.get()}));
        return visitor;
    }
    // Each visitor in the list steps before the condition is checked. One that is left out is not
    // stepped here, so an answer expected from it may not come.
    bool Until(const std::function<bool()>& condition, std::vector<LightVisitor*> visitors) {
        return world.StepUntil([&] {
            for (LightVisitor* visitor : visitors) visitor->Step();
            return condition();
        });
    }
};

} // namespace lumora
