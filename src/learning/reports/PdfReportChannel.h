#pragma once

#include "learning/reports/IQuizReportChannel.h"

namespace lumora {

/// Pages to print. With a key, the document's information contains the report's data and their signature.
class PdfReportChannel : public IQuizReportChannel {
public:
    std::string ChannelName() const override { return "pdf"; }
    bool IsEnabled(const QuizSettings& settings) const override { return settings.report.savetopdf; }
    bool IsAllowed(const AppQuestionSettings& edition) const override { return edition.allowPdfReport; }
    bool IsMailed() const override { return true; }
    Writing Generate(Data data, const QuizSettings& settings) override;
};

} // namespace lumora
