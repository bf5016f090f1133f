#pragma once

#include "editions/workshop/SelfTest.h"
#include "learning/reports/IQuizReportChannel.h"

#include <string_view>

namespace lumora {

/// Writes a report of a made-up quiz. The log says where its files are.
class ReportTest : public SelfTest {
protected:
    /// Four questions; one of them is hidden from reports.
    static IQuizReportChannel::Data BuildSyntheticData(std::string hmacKey = {});
    static QuizSettings BuildTestSettings();
    void TestReportableQuestions();
    void TestSwitches(const IQuizReportChannel& channel, std::string_view name, bool Report::*wanted,
                      bool AppQuestionSettings::*allowed);
    /// Writes the report and puts its path into `file`. If that fails, `file` is empty and the test has failed.
    Routine Write(IQuizReportChannel& channel, IQuizReportChannel::Data data, QuizSettings settings, Path& file);
    void Summarise() const;
};

class HtmlReportChannelTest : public ReportTest {
protected:
    Routine RunTest() override;

private:
    void TestUtilities();
    void TestPage(const std::string& page);
};

class PdfReportChannelTest : public ReportTest {
protected:
    Routine RunTest() override;
};

/// Writes one page with all the kinds of blocks that a printed report has.
class PdfSpikeTest : public SelfTest {
protected:
    Routine RunTest() override;
};

} // namespace lumora
