/*
 * Checks the names that scripts and texts use against the open tour, the skin and the known
 * variables, and words a sentence for each mistake. CheckNode feeds in the texts and scripts of a
 * node and passes the sentences to EventManager. Scripts go through FindNames to MistakeInElement
 * or MistakeInVariable, texts through UnknownVariablesIn to MistakeInText. The names in the tour
 * and the variables made by scripts are gathered on first need and shared by all checks until
 * Forget drops them, so stale ones would judge the next tour.
 */
#include "skin/logic/ScriptNames.h"

#include "engine/base/Pattern.h"
#include "engine/base/Texts.h"
#include "foundation/language/LanguageParameters.h"
#include "foundation/language/ProjectTranslation.h"
#include "foundation/ports/EventManager.h"
#include "foundation/values/Misspelt.h"
#include "scripts/LUMOCommands.h"
#include "skin/SkinGlobals.h"
#include "skin/elements/SkinElement.h"
#include "skin/logic/HotspotVariables.h"
#include "state/skin/SkinPlaceholders.h"
#include "state/skin/SkinVariables.h"
#include "state/tour/TourState.h"

#include <fmt/format.h>

#include <ranges>

namespace lumora {

namespace {

// The lower case key makes the search ignore case, while the value keeps the spelling for hints.
// Of names that differ only in case, the first one stays.
std::map<std::string, std::string> NamesInTour() {
    std::map<std::string, std::string> names;
    auto add = [&](const std::string& name) { names.emplace(Lower(name), name); };
    const TourData& tour = TourState::open;
    for (auto* records : {&tour.hotspotsDict, &tour.audioDict, &tour.imageDict, &tour.videoDict, &tour.flaresDict,
                          &tour.webelementsDict})
        for (auto& [node, ofNode] : *records)
            for (auto& record : ofNode)
                for (const char* key : {"id", "skinid"}) add(record[key]);
    if (SkinGlobals::document)
        for (auto& id : SkinGlobals::document->select_nodes("//id")) add(id.node().child_value());
    return names;
}

/// Whether a pattern, a variable or a part of the player stands in the place of an element's name.
bool IsNoPlainName(std::string_view name) {
    // Such names can't be judged by the list of ids: "_main" is no element's id, "photo*" may
    // match several, and a placeholder gets its value only later.
    return name.empty() || name.starts_with('_') || name.find_first_of("*?$#[") != name.npos ||
           StartsWithIgnoringCase(name, "lumo_");
}

// True for a setTitle whose target is a hotspot that the skin draws. An entry in the dictionary
// may be null, hence the test before its type is read.
bool IsTitleOfSkin(std::string_view command, const std::string& name) {
    auto drawn = SkinGlobals::PanoElementsDict.find(name);
    return EqualsIgnoringCase(command, "setTitle") && drawn != SkinGlobals::PanoElementsDict.end() && drawn->second &&
           drawn->second->skin_type == "hotspot";
}

} // namespace

const std::vector<std::string>& ScriptNames::MadeByScripts() {
    // Finds score in setVariable("score", 1) and answer1 in "savetovariable":"answer1". The tour
    // is searched as raw XML, where quotes may be entities such as &quot;, so those are accepted
    // in place of quotes and also end a name.
    static const Pattern set(
        R"((?:set(?:variable|value)\s*\(|savetovariable(?:['"]|&\w+;)\s*:)\s*(?:['"]|&\w+;)?([^\s,'"&]+))",
        Pattern::IgnoreCase);
    if (made) return *made;
    // Set before the search, so that a tour without such variables has an empty list and is not
    // searched again. Callers get a reference to it, which Forget makes invalid.
    made.emplace();
    auto read = [](std::string_view text) {
        for (auto& match : set.FindAll(text)) made->push_back(match[1]);
    };
    read(TourState::open.currentXmlString);
    if (SkinGlobals::document)
        for (auto& action : SkinGlobals::document->select_nodes("//actionvalue")) read(action.node().child_value());
    return *made;
}

bool ScriptNames::IsMadeByScript(const std::string& variable) {
    return std::ranges::any_of(MadeByScripts(), [&](auto& name) { return EqualsIgnoringCase(name, variable); });
}

bool ScriptNames::IsMadeLater(const std::string& variable) {
    // Matches the name where it stands alone as a value, as in "score" within quotes. It passes
    // over {[score]} and $(*score), which only show the variable, and over words amid spaces. The
    // name enters the pattern unescaped, so it must consist of word characters, as those from
    // UnknownVariablesIn do.
    const Pattern asValue(R"((?<![\w\s\[*]))" + variable + R"((?![\w\s\])]))", Pattern::IgnoreCase);
    // Only nodes such as texts have a value in pugixml, elements have an empty one. So this finds
    // a field of the skin whose whole text is the name.
    auto isName = [&](const pugi::xml_node& node) { return EqualsIgnoringCase(Trim(node.value()), variable); };
    return IsMadeByScript(variable) || asValue.Matches(TourState::open.currentXmlString) ||
           (SkinGlobals::document && SkinGlobals::document->find_node(isName));
}

std::vector<std::string> ScriptNames::FindMistakes(std::string_view script) {
    std::vector<std::string> mistakes;
    for (auto& [command, name, isVariable] : LUMOCommands::FindNames(script)) {
        if (std::string mistake = isVariable ? MistakeInVariable(name) : MistakeInElement(name); !mistake.empty())
            mistakes.push_back(fmt::format("\"{}\" {}", command, mistake));
        // Tested apart from the name's existence: the hotspot may well be there, and the command
        // still has no effect on its title.
        if (IsTitleOfSkin(command, name))
            mistakes.push_back(fmt::format("\"{}\" changes no title of \"{}\", which the skin draws", command, name));
    }
    return mistakes;
}

std::string ScriptNames::MistakeInElement(const std::string& name) {
    if (IsNoPlainName(name)) return {};
    if (known.empty()) known = NamesInTour();
    if (known.contains(Lower(name))) return {};
    // The hint is chosen among the spellings of the tour, not the lower case keys.
    auto names = std::views::values(known);
    return fmt::format("finds no element \"{}\"{}", name, HintAt(NameMeantBy(name, {names.begin(), names.end()})));
}

/// A script or a page may make any variable: only a misspelt one is surely a mistake.
std::string ScriptNames::MistakeInVariable(const std::string& name) {
    if (HotspotVariables::DeclaredType(name) || SkinVariables::HasVariable(name) || IsMadeByScript(name)) return {};
    std::string meant = HotspotVariables::MeantBy(name);
    // Names that scripts make are searched for a similar one only when the hotspot variables offer
    // none.
    if (meant.empty()) meant = NameMeantBy(name, {MadeByScripts().begin(), MadeByScripts().end()});
    if (meant.empty()) return {};
    return fmt::format("asks for \"{}\", which is not declared{}", name, HintAt(meant));
}

std::vector<std::string> ScriptNames::FindMistakesInText(std::string_view text) {
    std::vector<std::string> mistakes;
    // Translated and filled in first, because UnknownVariablesIn looks at the placeholders that
    // are left. It returns copies of the names, so the temporary text may end before the loop
    // starts.
    for (auto& name : UnknownVariablesIn(SkinPlaceholders::FormatSealed(ProjectTranslation::GetTranslation(text))))
        if (std::string mistake = MistakeInText(name); !mistake.empty()) mistakes.push_back(std::move(mistake));
    return mistakes;
}

std::vector<std::string> ScriptNames::UnknownVariablesIn(std::string_view filledIn) {
    // Both alternatives capture into group 1, thanks to the branch reset "(?|": {[score]} and
    // $(*score) each give score.
    static const Pattern named(R"((?|\{\[(\w+)\]\}|\$\(\*(\w+)\)))");
    std::vector<std::string> unknown;
    for (auto& match : named.FindAll(filledIn))
        if (!SkinVariables::HasVariable(match[1]) && !LanguageParameters::GetParameterValue(match[1]))
            unknown.push_back(match[1]);
    return unknown;
}

std::string ScriptNames::MistakeInText(const std::string& variable) {
    // A name close to a hotspot variable is likely misspelt, so only a script that makes exactly
    // this variable excuses it. Without such a likeness, a "lumo_" name or any sign in tour or
    // skin that it is made later is enough.
    std::string meant = HotspotVariables::MeantBy(variable);
    // The player makes some of its variables only when they have a value.
    if (meant.empty() ? variable.starts_with("lumo_") || IsMadeLater(variable) : IsMadeByScript(variable)) return {};
    // Doubled braces print as single ones, so the author reads names "{[score]}".
    return fmt::format("names \"{{[{}]}}\", and there is no such variable{}", variable, HintAt(meant));
}

// Needs what both checks need: the skin's file is read and the node's scripts have made their
// variables. Otherwise good names would be reported.
void ScriptNames::CheckNode(const std::string& nodeId) {
    for (auto& mistake : FindMistakesInText(TourState::NodeValues(nodeId)["userdata_title"]))
        EventManager::onAuthorError(fmt::format("Node \"{}\": its title {}", nodeId, mistake));
    for (auto& hotspot : TourState::RecordsOf(TourState::open.hotspotsDict, nodeId)) {
        for (const char* words : {"title", "description"})
            for (auto& mistake : FindMistakesInText(hotspot[words]))
                EventManager::onAuthorError(
                    fmt::format("Node \"{}\", hotspot \"{}\": its {} {}", nodeId, hotspot["id"], words, mistake));
        // A hotspot's scripts are fields of its record, so they are found by the start of their
        // key.
        for (auto& [hook, script] : hotspot)
            // What the start misses is told when it runs.
            if (hook.starts_with("lumo_h_on") && hook != "lumo_h_onstart")
                for (auto& mistake : FindMistakes(script))
                    EventManager::onAuthorError(fmt::format("Node \"{}\", hotspot \"{}\": in the script {}, {}", nodeId,
                                                            hotspot["id"], hook, mistake));
    }
}

} // namespace lumora
