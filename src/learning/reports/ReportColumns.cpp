#include "learning/reports/ReportColumns.h"

#include "LUMO-Skin-Core/SealedText.h"
#include "engine/base/Texts.h"
#include "learning/quiz/QuizManager.h"
#include "state/skin/SkinPlaceholders.h"
#include "state/skin/SkinVariables.h"
#include "state/tour/TourState.h"

#include <fmt/format.h>

namespace lumora {

std::string UnsealFor(ReportReader reader, std::string_view text) {
    return reader == ReportReader::Trusted ? UnsealAll(text) : Unseal(text);
}

/// A quiz that goes on after a break has begun before its tour was opened again.
static WallTime StartOfVisit() {
    const QuizManager* quiz = QuizManager::Instance();
    bool hasBegun = quiz && quiz->Clock().State() != QuizState::Idle;
    return hasBegun ? std::min(quiz->Clock().StartTimeUtc(), TourState::currentTourStart) : TourState::currentTourStart;
}

std::string FormatForReport(std::string_view text, ReportReader reader) {
    WallTime start = StartOfVisit();
    OrderedMap<std::string> overrides{{"$(*lumo_tour_start)", GetDateTime(start)},
                                      {"$(*lumo_tour_startdate)", GetDate(start)},
                                      {"$(*lumo_tour_starttime)", GetTime(start)}};
    // The usual columns use these names. A tour that asks visitors for such values has variables of its own for them.
    const std::pair<const char*, std::string> otherNames[] = {{"username", "$(*lumo_username)"},
                                                              {"lumo_tour_startdatetime", GetDateTime(start)}};
    for (auto& [name, known] : otherNames)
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
