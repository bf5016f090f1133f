#include "services/UpdateManager.h"

#include "foundation/AppInfo.h"
#include "foundation/Dialogs.h"

#include "support/TestWorld.h"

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

} // namespace lumora
