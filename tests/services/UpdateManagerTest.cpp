#include "services/UpdateManager.h"

#include "engine/base/KeyValueStore.h"
#include "engine/ui/Toggle.h"
#include "foundation/ports/AppInfo.h"
#include "foundation/ports/Dialogs.h"
#include "support/WebServer.h"
#include "ui/InterfaceWorld.h"
#include "ui/dialogs/DialogManager.h"

#include <gtest/gtest.h>

namespace lumora {

TEST(UpdateManager, TellsOfEachNewerVersionUntilTheUserHasEnough) {
    struct Shown : Dialogs {
        int count = 0;
        Shown() { PlugIn(); }
        void ShowDialog(std::string_view name, std::optional<std::string>, std::optional<std::string> message,
                        float) override {
            EXPECT_EQ(name, "Update");
            EXPECT_EQ(message, "Better");
            count++;
        }
    };
    TestWorld world;
    Shown shown;
    AppInfo::appVersion = "2.4.150";
    auto answer = [&](const char* text) {
        shown.count = 0;
        UpdateManager::ProcessResponse(text);
        return shown.count;
    };
    EXPECT_EQ(answer(R"({"versionNumber": 150, "versionMessage": "Better"})"), 0);
    EXPECT_EQ(answer(R"({"versionNumber": 151, "versionMessage": "Better", "error": "closed"})"), 0);
    EXPECT_FALSE(UpdateManager::updateAvailable);
    EXPECT_EQ(answer(R"({"versionNumber": 151, "versionMessage": "Better"})"), 1);
    UpdateManager::DontShowAgainToggle(true);
    EXPECT_EQ(answer(R"({"versionNumber": 151, "versionMessage": "Better"})"), 0);
    EXPECT_EQ(answer(R"({"versionNumber": 152, "versionMessage": "Better"})"), 1);
    EXPECT_EQ(answer("<html>"), 0);
    EXPECT_TRUE(world.Logged("Error parsing JSON"));
}

using UpdateDialog = InterfaceWorld;

TEST_F(UpdateDialog, TheServerIsAskedAgainButASilencedVersionIsNotToldAgain) {
    WebServer server;
    server.Serve("/update", {.body = R"({"versionNumber": 151, "versionName": "2.5"})"});
    AppInfo::appName = "Our App";
    AppInfo::appVersion = "2.4.150";
    Customization::Get().appSettings.updateCheckUrl = server.Address("/update");
    Customization::Get().appSettings.updateCheckInterval = 5;
    DialogManager::Build();
    Object::Create("Notices").Add<UpdateManager>();
    ASSERT_TRUE(world.StepUntil([] { return DialogManager::IsDialogOpen("Update"); }));
    EXPECT_EQ(server.Requests().at(0).target, "/update?appName=Our%20App&version=2.4.150");

    world.Run(0.5);
    Object& dialog = DialogManager::GetDialog("Update")->GetObject();
    EXPECT_FALSE(dialog.FindBelow("Show")) << "the edition names no page";
    Press(Key::Enter);
    EXPECT_FALSE(DialogManager::IsDialogOpen("Update"));
    ASSERT_TRUE(world.StepUntil([] { return DialogManager::IsDialogOpen("Update"); }));
    world.Run(0.5);
    Click(dialog.GetBelow<Toggle>()->GetObject());
    Click(*dialog.FindBelow("Later"));
    ASSERT_TRUE(world.StepUntil([&] { return server.Requests().size() >= 3; }));
    EXPECT_FALSE(DialogManager::IsDialogOpen("Update"));

    server.Serve("/update", {.body = R"({"versionNumber": 152, "versionName": "2.6"})"});
    ASSERT_TRUE(world.StepUntil([] { return DialogManager::IsDialogOpen("Update"); }));
    world.Run(0.5);
    EXPECT_FALSE(dialog.GetBelow<Toggle>()->IsOn()) << "that was said of the older version";
    Click(dialog.GetBelow<Toggle>()->GetObject());
    EXPECT_EQ(KeyValueStore::Get().GetInteger("NoUpdateVersion"), 152);
}

} // namespace lumora
