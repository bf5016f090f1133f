#pragma once

#include "learning/quiz/QuizSettings.h"

namespace lumora {

/// Fills in the placeholders; unknown ones become empty. Main thread.
std::string FormatForReport(std::string_view text);

/// A table's head and the row for this quiz. Spreadsheets will not run any cell as a formula.
struct ReportRow {
    explicit ReportRow(const ReportFormat& format);
    std::vector<std::string> names, values;
};

} // namespace lumora
