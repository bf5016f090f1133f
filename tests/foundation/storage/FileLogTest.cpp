/*
 * Checks the run log, the public log and the size-limited file that lines are appended to. Lines
 * go in through the global Log or WritePublicLog between a Start and a Stop, and each test reads
 * the finished file back from disk and compares its text. TestWorld supplies the clock, the
 * folders and the stepping, so the expected stamps and paths are known. Switches in Customization
 * are global and have to be reset by the test that sets them.
 */
#include "foundation/storage/FileLog.h"
#include "foundation/edition/Customization.h"
#include "foundation/ports/AppInfo.h"
#include "foundation/ports/Dialogs.h"
#include "foundation/storage/LogFile.h"
#include "foundation/storage/StorageManager.h"

#include "engine/base/Files.h"
#include "support/TestWorld.h"

#include <gtest/gtest.h>

namespace lumora {

TEST(FileLog, KeepsOneRun) {
    TestWorld world;
    WriteFile(Folders::Data() / "log.txt", "an older run");
    // The check on "01/01/" below needs this hour: at noon UTC the date is still 1 January for any
    // zone less than twelve hours away.
    world.clock->SetWall(std::chrono::system_clock::from_time_t(1767225600 + 12 * 3600)); // noon of 1 January 2026
    AppInfo::appName = "Demo";
    FileLog::Start();
    Log::Info("first");
    Log::Warning("never");
    Log::Info("X debug");
    Log::Info("flags of something");
    Log::Write(LogType::Exception, "failed", "a\nb\n\n");
    Log::Write(LogType::Assert, "assert", "no trace");
    FileLog::Stop();
    Log::Info("too late");
    Log::SetDebugLines(true);
    EXPECT_TRUE(world.Logged("failed") && world.Logged("assert"));

    std::string text = *ReadFile(Folders::Data() / "log.txt");
    EXPECT_TRUE(text.starts_with("*** Demo ")) << text;
    // Cuts off the header, whose last line ends in "***", so that what remains begins with the
    // stamp of the first entry. That stamp takes 20 characters, the space behind it included.
    text.erase(0, text.rfind("***\n") + 4);
    std::string time = text.substr(0, 20);
    EXPECT_EQ(time.substr(0, 6), "01/01/");
    // Comparing the whole text also proves what is absent: the warning, the two filtered messages
    // and the line after Stop. The trace of an exception is indented by three spaces and loses its
    // trailing newlines, while that of an assert is dropped.
    EXPECT_EQ(text, time + "first\n" + time + "failed\n   a\n   b\n" + time + "assert\n");
}

TEST(FileLog, MistakesInToursLieAmongTheTours) {
    TestWorld world;
    StorageManager::preferredStoragePath = world.folder.Get().string() + "/";
    FileLog::StartPublic();
    FileLog::WritePublicLog("not wanted");
    EXPECT_FALSE(std::filesystem::exists(world.folder / "applog.txt"));
    Customization::Get().appSettings.usePublicLog = true;
    FileLog::StartPublic();
    FileLog::WritePublicLog("a broken link");
    FileLog::Stop();
    Customization::Get().Reset();
    EXPECT_TRUE(ReadFile(world.folder / "applog.txt")->ends_with("] a broken link\n"));
}

TEST(LogFile, KeepsTheNewestLinesOfALongRun) {
    TestWorld world;
    Path file = world.folder / "log.txt";
    {
        LogFile log(file, "header\n");
        // Twelve lines of a little over 1 MiB each make more than 12 MiB, well beyond the 9 MiB
        // allowed below, so older lines have to give way while the header stays.
        for (int i = 0; i < 12; i++) log.Add(fmt::format("line {} {}", i, std::string(1 << 20, '.')), true);
        log.Add("last");
    }
    std::string text = *ReadFile(file);
    EXPECT_LT(text.size(), 9u << 20);
    EXPECT_TRUE(text.starts_with("header\n*** Earlier lines are left out ***\nline "));
    EXPECT_TRUE(text.ends_with(".\nlast\n"));
}

TEST(LogFile, AFullDiskIsToldOnce) {
    struct Told : Dialogs {
        std::string message;
        int count = 0;
        Told() { PlugIn(); }
        void ShowError(std::string_view text, std::string_view, float, std::function<void()>, std::function<void()>,
                       std::string_view) override {
            message = text;
            count++;
        }
    };
    TestWorld world;
    Told told;
    // On Linux every write to /dev/full fails with "No space left on device", so the header alone
    // is enough to bring up the error.
    LogFile file("/dev/full", "header\n");
    ASSERT_TRUE(world.StepUntil([&] { return told.count > 0; }));
    EXPECT_EQ(told.message, "Could not write to log file: /dev/full\nMessage: header\nNo space left on device");
    file.Add("more", true);
    world.Run(2);
    EXPECT_EQ(told.count, 1);
}

} // namespace lumora
