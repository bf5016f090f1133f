#include "learning/reports/ReportColumns.h"

#include "engine/base/Texts.h"
#include "state/skin/SkinPlaceholders.h"
#include "state/skin/SkinVariables.h"

#include <fmt/format.h>

namespace lumora {

std::string FormatForReport(std::string_view text) {
    // The usual columns use these names. A tour that asks visitors for such values has variables of its own for them.
    static constexpr std::pair<const char*, const char*> otherNames[] = {
        {"username", "$(*lumo_username)"}, {"lumo_tour_startdatetime", "$(*lumo_tour_start)"}};
    OrderedMap<std::string> overrides;
    for (auto [name, known] : otherNames)
        if (!SkinVariables::HasVariable(name)) overrides[fmt::format("$(*{})", name)] = known;
    return SkinPlaceholders::FormatWithPlaceholders(text, &overrides, true);
}

static std::string WithoutFormula(std::string cell) {
    size_t first = cell.find_first_not_of(" \t\r\n");
    bool runs = first != cell.npos && std::string_view("=+-@").find(cell[first]) != cell.npos && !ReadNumber(cell);
    return runs ? "'" + cell : cell;
}

ReportRow::ReportRow(const ReportFormat& format) {
    for (const ReportColumn& column : format.columns) {
        names.push_back(WithoutFormula(column.name));
        values.push_back(WithoutFormula(FormatForReport(column.value)));
    }
}

} // namespace lumora
