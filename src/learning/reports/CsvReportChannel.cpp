#include "learning/reports/CsvReportChannel.h"

#include "engine/base/Texts.h"
#include "learning/reports/ReportColumns.h"
#include "learning/reports/ReportFile.h"

namespace lumora {

namespace {

/// Without this mark, spreadsheets show letters outside English wrongly.
constexpr std::string_view utf8Mark = "\xEF\xBB\xBF";

/// Some spreadsheets separate cells at semicolons or tabs, so a cell with one of these is put in quotes too.
std::string CsvLine(std::vector<std::string> cells) {
    for (std::string& cell : cells)
        if (cell.find_first_of(",;\t\"\r\n") != cell.npos) cell = '"' + Replace(cell, "\"", "\"\"") + '"';
    return Join(cells, ",");
}

/// The text of a file to which a row with this head can be added; empty for a new file. None when the file holds a
/// table with another head.
std::optional<std::string> TableWithHead(const Path& file, const std::string& head) {
    if (!std::filesystem::exists(file)) return "";
    Failure error;
    auto table = ReadFile(file, &error);
    if (!table) throw Failed(error);
    if (WithoutBom(*table).empty()) return "";
    if (!table->ends_with('\n')) *table += "\r\n";
    std::string_view text = WithoutBom(*table);
    return text.starts_with(head + "\r\n") || text.starts_with(head + "\n") ? table : std::nullopt;
}

} // namespace

IQuizReportChannel::Writing CsvReportChannel::Generate(Data, const QuizSettings& settings) {
    ReportRow row(settings.report.csvformat, ReportReader::Trusted);
    if (row.names.empty()) throw std::runtime_error("The table has no columns");
    ReportFile file(settings.report.csvfilename, FileExtension(), ReportReader::Trusted);
    return [file, row, append = appendToCSV](const Path&) {
        std::string head = CsvLine(row.names);
        for (int number = 1;; number++) {
            Path target = file.Numbered(number);
            auto table = append ? TableWithHead(target, head) : "";
            if (!table) continue;
            if (table->empty()) table = std::string(utf8Mark) + head + "\r\n";
            return ReportText{*table + CsvLine(row.values) + "\r\n", target};
        }
    };
}

} // namespace lumora
