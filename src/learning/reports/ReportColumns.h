#pragma once

#include "learning/quiz/QuizSettings.h"

namespace lumora {

/// With its placeholders filled; those that nobody knows are empty. Main thread.
std::string FormatForReport(std::string_view text);

/// A table's head and the row of this quiz. No cell is one that a spreadsheet would run.
struct ReportRow {
    explicit ReportRow(const ReportFormat& format);
    std::vector<std::string> names, values;
};

} // namespace lumora
