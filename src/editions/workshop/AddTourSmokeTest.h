#pragma once

#include "editions/workshop/SmokeTest.h"
#include "library/EasyUrl.h"

#include <string>
#include <vector>

namespace lumora {

/// Tests the panel for adding tours the way a user works with it: addresses on every tab, keywords, and errors in both.
/// It contacts no other machine, and restores the service for keywords afterwards. The panel stays open if somebody has
/// started the test by hand.
class AddTourSmokeTest : public SmokeTest {
public:
    using SmokeTest::SmokeTest;

    SETTING(int, caretTypedChars, 90, "letters that are typed, one a frame, to try the caret");
    SETTING(int, caretSettleFrames, 90, "frames for which the field is watched after that");
    SETTING(float, pageRequestTimeoutSeconds, 15, "the longest time for looking at an address");

protected:
    Routine RunTest() override;

private:
    struct Restoring;
    Routine TestRoutes();
    /// An address must make the menu check it, whatever tab is open. `text` is what the field holds.
    Routine TestRoute(std::string name, std::string text);
    void TestKeywords();
    void TestMissingService();
    Routine TestCaret();
    Routine AwaitPageRequest();

    void Check(bool ok, std::string_view what, const std::string& detail);
    void Summarise(std::string_view status) const;
    /// The number of logged errors that contain `part`, from the line with the number `since` on.
    long CountErrors(size_t since, std::string_view part) const { return CountLines(since, LogType::Error, part); }
    long CountLines(size_t since, LogType type, std::string_view part) const;
    std::string Status() const { return panel->statusText->Text(); }

    Ref<EasyUrl> panel;
    std::vector<LogLine> heard;
};

} // namespace lumora
