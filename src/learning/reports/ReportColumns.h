#pragma once

#include "learning/quiz/QuizSettings.h"

namespace lumora {

/// Who reads a report. What only the viewer may read is for those who use this device, and for the edition's own
/// receivers. Others are those that the tour has chosen.
enum class ReportReader { Trusted, Other };

/// Opens a sealed text (SealedText.h) as this reader may see it.
std::string UnsealFor(ReportReader reader, std::string_view text);
/// Fills in the placeholders; unknown ones become empty. Main thread.
std::string FormatForReport(std::string_view text, ReportReader reader);

/// A table's head and the row for this quiz. Spreadsheets will not run any cell as a formula.
struct ReportRow {
    ReportRow(const ReportFormat& format, ReportReader reader);
    std::vector<std::string> names, values;
};

} // namespace lumora
