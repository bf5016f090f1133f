#include "scripts/ScriptMistakes.h"

#include "engine/base/Texts.h"
#include "foundation/language/ProjectTranslation.h"
#include "foundation/values/Misspelt.h"
#include "scripts/LUMOCommands.h"
#include "state/skin/SkinPlaceholders.h"
#include "state/tour/TourState.h"

#include <fmt/format.h>

#include <algorithm>

namespace lumora {

namespace {

/// How many values a command takes, and which of them is a number.
struct Signature {
    static constexpr size_t none = 99, last = 98;

    std::string_view command;
    size_t least, most, number = none;
};
constexpr Signature signatures[] = {
    {"show", 0, 1},           {"hide", 0, 1},
    {"toggleshow", 0, 1},     {"showimage", 0, 2, 1},
    {"hideimage", 0, 2, 1},   {"click", 0, 1},
    {"settitle", 1, 2},       {"setdistance", 1, 2, Signature::last},
    {"attentionon", 0, 2, 1}, {"play", 0, 4, 1},
    {"pause", 0, 1},          {"stop", 0, 1},
    {"toggleplay", 0, 1},     {"seek", 0, 2, 1},
    {"mute", 0, 1},           {"unmute", 0, 1},
    {"togglemute", 0, 1},     {"setvolume", 0, 2, 1},
    {"goto", 1, 2},           {"starttour", 1, 1},
    {"setlanguage", 1, 1},    {"setgazedistance", 1, 1, 0},
    {"setvariable", 3, 3},    {"setvalue", 3, 3},
    {"checkvariable", 4, 5},  {"checkvalue", 4, 5},
    {"wait", 1, 1, 0},        {"startrepeat", 2, 2, 1},
    {"runscript", 1, 1},      {"kill", 0, 1},
};

bool IsKnownBefore(std::string_view value) { return value.find('$') == value.npos; }

/// Whether "1,5" was meant as a number.
bool HasCommaInNumber(const std::vector<std::string>& values) {
    return std::ranges::adjacent_find(values, [](auto& whole, auto& part) {
               return ReadInteger(Trim(whole)) && ReadInteger(Trim(part));
           }) != values.end();
}

std::string MistakeInCount(const Signature& wanted, const std::vector<std::string>& values) {
    if (values.size() < wanted.least)
        return fmt::format("\"{}\" needs {} between its parentheses", wanted.command,
                           wanted.least == 1 ? "a value" : fmt::format("{} values", wanted.least));
    if (values.size() <= wanted.most) return {};
    return fmt::format("\"{}\" takes {} value{}, and not {}{}", wanted.command, wanted.most,
                       wanted.most == 1 ? "" : "s", values.size(),
                       HasCommaInNumber(values) ? ": one and a half is written 1.5" : "");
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

std::string MistakeInValues(std::string_view command, const std::vector<std::string>& values) {
    auto wanted = std::ranges::find(signatures, command, &Signature::command);
    if (wanted == std::end(signatures) || !std::ranges::all_of(values, IsKnownBefore)) return {};
    if (std::string mistake = MistakeInCount(*wanted, values); !mistake.empty()) return mistake;
    size_t place = wanted->number == Signature::last ? values.size() - 1 : wanted->number;
    if (place < values.size() && !ReadNumber(LUMOCommands::CleanParam(values[place], command == "wait" ? " \"" : " ")))
        return fmt::format("\"{}\" needs a number, and not \"{}\"", command, Trim(values[place]));
    return MistakeInMeaning(command, values);
}

std::vector<std::string> ScriptsIn(std::string_view command, const std::vector<std::string>& values) {
    if (command == "runscript" && !values.empty()) return {LUMOCommands::CleanParam(values[0])};
    bool chooses = command == "checkvariable" || command == "checkvalue";
    return chooses && values.size() > 3 ? std::vector(values.begin() + 3, values.end()) : std::vector<std::string>();
}

} // namespace lumora
