#pragma once

#include "learning/reports/IQuizReportChannel.h"

namespace lumora {

/// A web page, made from the device's template or the built-in one, with the report as data for its script.
class HtmlReportChannel : public IQuizReportChannel {
public:
    std::string ChannelName() const override { return "html"; }
    bool IsEnabled(const QuizSettings& settings) const override { return settings.report.filesave; }
    bool IsAllowed(const AppQuestionSettings& edition) const override { return edition.allowHtmlReport; }
    bool IsMailed() const override { return true; }
    Writing Generate(Data data, const QuizSettings& settings) override;
};

} // namespace lumora
