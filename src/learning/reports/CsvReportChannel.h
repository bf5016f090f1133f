#pragma once

#include "learning/reports/IQuizReportChannel.h"

namespace lumora {

/// A table with a row for each quiz. Rows with other columns go into another file.
class CsvReportChannel : public IQuizReportChannel {
public:
    explicit CsvReportChannel(bool appendToCSV) : appendToCSV(appendToCSV) {}

    std::string ChannelName() const override { return "csv"; }
    bool IsEnabled(const QuizSettings& settings) const override { return settings.report.savetocsv; }
    bool IsAllowed(const AppQuestionSettings& edition) const override { return edition.allowCsvReport; }
    Writing Generate(Data data, const QuizSettings& settings) override;

private:
    bool appendToCSV;
};

} // namespace lumora
