/*
 * Checks the streaming log that a VelaLogging component writes for the viewer's role. The static
 * calls reach the file while the component exists, and the debugLogging preference sets the level,
 * even in the middle of a run. Errors also go to the general log, which still receives them once
 * the component is gone.
 */
#include "foundation/storage/VelaLogging.h"

#include "engine/base/Files.h"
#include "engine/base/Texts.h"
#include "foundation/edition/Customization.h"
#include "foundation/edition/LumoraConfig.h"
#include "foundation/preferences/Preferences.h"
#include "support/TestWorld.h"

#include <gtest/gtest.h>

namespace lumora {

TEST(VelaLogging, HasAFileForEachRoleWhoseLevelIsAPreference) {
    TestWorld world;
    preferences.debugLogging.SetForThisRun(false);
    Customization::Get().appSettings.allowVelaStreaming = true;
    LumoraConfig::Get().viewerMode = ViewerMode::Player;
    VelaLogging::Log("nobody listens");
    auto& log = Object::Create("Log").Add<VelaLogging>();
    VelaLogging::Log("plain");
    // With debugLogging off the level is Message, which lets plain messages through but holds
    // warnings back.
    VelaLogging::Warning("not now", "Link");
    preferences.debugLogging.SetForThisRun(true);
    VelaLogging::Warning("all of it", "Link", "Open");
    VelaLogging::Error("failed", "Link");
    EXPECT_TRUE(world.Logged("[Link] failed"));
    log.GetObject().Destroy();
    // The step lets the destruction take effect before the next error is logged, which must then
    // be missing from the file.
    world.Step();
    VelaLogging::Error("after the end");
    EXPECT_TRUE(world.Logged("after the end"));
    Preferences::Reset();
    Customization::Get().Reset();

    auto lines = Split(*ReadFile(Folders::Data() / "VelaLog-broadcaster.log"), "\n");
    std::vector<std::string> kept;
    // Skips the header, whose lines do not begin with a bracket, and cuts the 15 characters of the
    // time stamp, which differ from run to run.
    for (auto& line : lines)
        if (line.starts_with("[")) kept.push_back(line.substr(std::string("[12:34:56.789] ").size()));
    std::string level = "[MSG] [VelaLogging OnDebugLoggingChanged] Log level set to ";
    EXPECT_EQ(kept, (std::vector<std::string>{level + "Message based on preference change", "[MSG] plain",
                                              level + "Warning based on preference change",
                                              "[WRN] [Link Open] all of it", "[ERR] [Link] failed"}));
    EXPECT_EQ(lines[2], "Role: Broadcaster (Server / VR Headset)");
}

} // namespace lumora
