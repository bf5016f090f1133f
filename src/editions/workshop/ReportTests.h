#pragma once

#include "editions/workshop/SelfTest.h"
#include "learning/reports/IQuizReportChannel.h"

#include <string_view>

namespace lumora {

/// A report of a quiz that nobody took. The log says where its files are.
class ReportTest : public SelfTest {
protected:
    /// Four questions, of which one is hidden from reports.
    static IQuizReportChannel::Data BuildSyntheticData(std::string hmacKey = {});
    static QuizSettings BuildTestSettings();
    void TestReportableQuestions();
    void TestSwitches(const IQuizReportChannel& channel, std::string_view name, bool Report::*wanted,
                      bool AppQuestionSettings::*allowed);
    /// Has it written, and puts its path into `file`; empty, and a failed check, when it was not.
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

/// One page with all the blocks that a printed report is made of.
class PdfSpikeTest : public SelfTest {
protected:
    Routine RunTest() override;
};

} // namespace lumora
