#pragma once

#include "engine/scene/Object.h"
#include "learning/reports/IQuizReportChannel.h"

namespace lumora {

/// Sends a signed row to the web hook of an online spreadsheet: docs/learning.md has the script for it.
class GoogleSheetChannel : public IQuizReportChannel {
public:
    /// Rows are kept on the host until they have arrived.
    explicit GoogleSheetChannel(Object& host);

    std::string FileExtension() const override { return {}; }
    std::string ChannelName() const override { return "googlesheet"; }
    bool IsEnabled(const QuizSettings& settings) const override { return settings.report.savetogooglesheet; }
    bool IsAllowed(const AppQuestionSettings& edition) const override { return edition.allowGoogleReport; }
    Writing Generate(Data data, const QuizSettings& settings) override;

private:
    class UnsentRows;
    Ref<UnsentRows> rows;
};

} // namespace lumora
