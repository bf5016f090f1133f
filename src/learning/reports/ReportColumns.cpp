#include "learning/reports/ReportColumns.h"

#include "LUMO-Skin-Core/SealedText.h"
#include "engine/base/Texts.h"
#include "state/skin/SkinPlaceholders.h"
#include "state/skin/SkinVariables.h"
#include "state/tour/TourState.h"

#include <fmt/format.h>

namespace lumora {

std::string UnsealFor(ReportReader reader, std::string_view text) {
    return reader == ReportReader::Trusted ? UnsealAll(text) : Unseal(text);
}

std::string FormatForReport(std::string_view text, ReportReader reader) {
    // The usual columns use these names. A tour that asks visitors for such values has variables of its own for them.
    static constexpr std::pair<const char*, const char*> otherNames[] = {
        {"username", "$(*lumo_username)"}, {"lumo_tour_startdatetime", "$(*lumo_tour_start)"}};
    OrderedMap<std::string> overrides;
    for (auto [name, known] : otherNames)
        if (!SkinVariables::HasVariable(name)) overrides[fmt::format("$(*{})", name)] = known;
    const Record& tour = TourState::open.tourDict;
    if (tour["masternode_title"].empty() && !tour["tour_title"].empty()) overrides["$(upt)"] = tour["tour_title"];
    auto given = [&overrides](std::string_view token) { return overrides.Find(token); };
    return UnsealFor(reader, SkinPlaceholders::FormatSealed(text, given, true));
}

static std::string WithoutFormula(std::string cell) {
    size_t first = cell.find_first_not_of(" \t\r\n");
    bool runs = first != cell.npos && std::string_view("=+-@").find(cell[first]) != cell.npos && !ReadNumber(cell);
    return runs ? "'" + cell : cell;
}

ReportRow::ReportRow(const ReportFormat& format, ReportReader reader) {
    for (const ReportColumn& column : format.columns) {
        names.push_back(WithoutFormula(column.name));
        values.push_back(WithoutFormula(FormatForReport(column.value, reader)));
    }
}

} // namespace lumora
