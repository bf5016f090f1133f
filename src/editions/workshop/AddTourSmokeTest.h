#pragma once

#include "editions/workshop/SmokeTest.h"
#include "library/EasyUrl.h"

#include <string>
#include <vector>

namespace lumora {

/// Works the panel that adds a tour as a user does: addresses on every tab, keywords, and what is wrong with either. No
/// other machine is asked, and the service for keywords is afterwards the one that it was. The panel stays
/// open for whoever has started it.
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
    /// An address leads to the menu's look at it, whatever the tab. `text`: what the field holds.
    Routine TestRoute(std::string name, std::string text);
    void TestKeywords();
    void TestMissingService();
    Routine TestCaret();
    Routine AwaitPageRequest();

    void Check(bool ok, std::string_view what, const std::string& detail);
    void Summarise(std::string_view status) const;
    /// Errors since so many lines had been heard, with this in them.
    long CountErrors(size_t since, std::string_view part) const { return CountLines(since, LogType::Error, part); }
    long CountLines(size_t since, LogType type, std::string_view part) const;
    std::string Status() const { return panel->statusText->Text(); }

    Ref<EasyUrl> panel;
    std::vector<LogLine> heard;
};

} // namespace lumora
