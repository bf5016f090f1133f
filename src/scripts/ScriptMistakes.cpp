#include "scripts/ScriptMistakes.h"

#include "engine/base/Texts.h"
#include "foundation/language/ProjectTranslation.h"
#include "foundation/values/Misspelt.h"
#include "state/skin/SkinPlaceholders.h"
#include "state/tour/TourState.h"

#include <fmt/ranges.h>

#include <algorithm>

namespace lumora {

namespace {

using Takes = LUMOCommands::Takes;

/// The directions of "goto" are written like variables.
bool IsDirection(std::string_view value) {
    static constexpr std::string_view directions[] = {"$fwd", "$(fwd)", "$bwd", "$(bwd)", "#fwd", "#bwd"};
    return std::ranges::count(directions, value) > 0;
}

bool IsKnownBefore(std::string_view value) {
    return value.find_first_of("$#") == value.npos || IsDirection(LUMOCommands::CleanParam(value, " \"'{}"));
}

/// Whether "1,5" was meant as a number.
bool HasCommaInNumber(const std::vector<std::string>& values) {
    return std::ranges::adjacent_find(values, [](auto& whole, auto& part) {
               return ReadInteger(Trim(whole)) && ReadInteger(Trim(part));
           }) != values.end();
}

std::string MistakeInCount(std::string_view command, const Takes& takes, const std::vector<std::string>& values) {
    if (values.size() < takes.least)
        return fmt::format("\"{}\" needs {} between its parentheses", command,
                           takes.least == 1 ? "a value" : fmt::format("{} values", takes.least));
    if (values.size() <= takes.most) return {};
    return fmt::format("\"{}\" takes {} value{}, and not {}{}", command, takes.most, takes.most == 1 ? "" : "s",
                       values.size(), HasCommaInNumber(values) ? ": one and a half is written 1.5" : "");
}

std::string MistakeInSign(std::string_view command, const std::vector<std::string>& values) {
    static const std::vector<std::string_view> operators{"=", "+", "-", "*", "/", "%", "<", ">", "&", "|", "!"},
        comparisons{"=", "!=", "<", ">", "<=", ">=", "contains", "!contains"};
    bool sets = command == "setvariable" || command == "setvalue";
    if (!sets && command != "checkvariable" && command != "checkvalue") return {};
    auto& known = sets ? operators : comparisons;
    std::string sign = LowerAscii(LUMOCommands::CleanParam(values[1]));
    if (std::ranges::count(known, sign) > 0) return {};
    return fmt::format("\"{}\" does not know \"{}\", only {}", command, sign, fmt::join(known, " "));
}

std::string MistakeInMeaning(std::string_view command, const std::vector<std::string>& values) {
    std::string first = values.empty() ? std::string() : LUMOCommands::CleanParam(values[0], " \"'{}");
    if (command == "goto" && !TourState::open.panoDict.empty() && !TourState::open.panoDict.contains(first)) {
        auto& nodes = SkinPlaceholders::nodeOrder;
        std::string_view meant = NameMeantBy(first, {nodes.begin(), nodes.end()});
        return fmt::format("\"goto\" leads nowhere: the tour has no node \"{}\"{}", first, HintAt(meant));
    }
    if (command == "setlanguage" && !ProjectTranslation::HasLanguage(first))
        return fmt::format("the tour has no language \"{}\"", first);
    return {};
}

} // namespace

std::string MistakeInValues(std::string_view command, const Takes& takes, const std::vector<std::string>& values) {
    if (!std::ranges::all_of(values, IsKnownBefore)) return {};
    if (std::string mistake = MistakeInCount(command, takes, values); !mistake.empty()) return mistake;
    size_t place = takes.number == Takes::last ? values.size() - 1 : takes.number;
    if (place < values.size() && !ReadNumber(LUMOCommands::CleanParam(values[place], command == "wait" ? " \"" : " ")))
        return fmt::format("\"{}\" needs a number, and not \"{}\"", command, Trim(values[place]));
    if (std::string mistake = MistakeInSign(command, values); !mistake.empty()) return mistake;
    return MistakeInMeaning(command, values);
}

} // namespace lumora
