// Actions that lead to nodes, run scripts, and set variables and the language.
#include "LUMO-Skin-Core/SealedText.h"
#include "engine/base/Log.h"
#include "engine/base/Pattern.h"
#include "engine/base/Texts.h"
#include "foundation/language/ProjectTranslation.h"
#include "hotspots/HotspotModes.h"
#include "scripts/LUMOCommands.h"
#include "scripts/VRScript.h"
#include "skin/elements/ElementLookup.h"
#include "skin/logic/ElementRoles.h"
#include "skin/logic/ElementTexts.h"
#include "skin/logic/HotspotVariables.h"
#include "skin/logic/ScriptNames.h"
#include "skin/logic/SkinActions.h"
#include "skin/logic/SkinJavascript.h"
#include "skin/reading/SkinCreator.h"
#include "state/skin/SkinLoadState.h"
#include "state/tour/Navigator.h"
#include "state/tour/NodeState.h"

namespace lumora {

namespace {

const ElementHotspot* HotspotActedIn(const SkinElement& element) {
    return element.parentHotspot ? element.parentHotspot->hotspot.get() : nullptr;
}

/// A link's pan, as from the player's own marks. "Forward" and "back" are for the node that opens to read, also where
/// the hotspot's own target says them.
std::string ViewTarget(const SkinElement& element, std::string_view target) {
    if (auto* hotspot = HotspotActedIn(element); hotspot && (target == "$ht" || target == "$(ht)"))
        target = hotspot->target;
    for (std::string_view word : {"$fwd", "$(fwd)", "$bwd", "$(bwd)"})
        if (target == word) return std::string(word);
    std::string view = FormatPlaceholders(target, element);
    return view.substr(0, view.find('/'));
}

void GoBackInHistory(const std::string& view) {
    const std::vector before = SkinLoadState::nodesVisitOrder;
    std::vector path = before;
    // While the view fades, the next node is not among the visits yet.
    if (!NodeState::nodeToLoad.empty() && NodeState::nodeToLoad != NodeState::currentNodeId)
        path.push_back(NodeState::nodeToLoad);
    if (path.size() < 2) return Log::Info("[SkinActions GotoNext] No previous node in history to go back to");
    // The path ends with the present node and the one before it, which is added again when it opens.
    const std::string node = path[path.size() - 2];
    SkinLoadState::SetVisits(SkinLoadState::nodesVisited, {path.begin(), path.end() - 2});
    Navigator::Get().OpenPanorama(node, view);
    // A node with the same pictures opens at once.
    if (NodeState::nodeToLoad != node && NodeState::currentNodeId != node)
        SkinLoadState::SetVisits(SkinLoadState::nodesVisited, before);
}

std::string_view WithoutBraces(std::string_view link) {
    while (link.starts_with('{')) link.remove_prefix(1);
    while (link.ends_with('}')) link.remove_suffix(1);
    return link;
}

/// Whether the link is a hotspot's own and leads to another tour: its script opens that, or its author was told when
/// the hotspot was made.
bool IsToOtherTour(const SkinElement& element, std::string_view link) {
    auto* hotspot = HotspotActedIn(element);
    return hotspot && hotspot->url == link && HotspotModes::tour.IsOf(hotspot->dict);
}

void TellOfMissingNode(const SkinElement& element, std::string_view node) {
    if (IsToOtherTour(element, node)) return;
    SkinCreator::ReportMistake(
        fmt::format("The element \"{}\" has an action that leads to the node \"{:.60}\", which doesn't exist",
                    element.skin_id, node));
}

void TellOfDeadLink(const SkinElement& element, std::string_view link) {
    if (link.empty() || IsToOtherTour(element, link)) return;
    std::string what =
        fmt::format("The element \"{}\" has a link to \"{:.120}\", which does nothing", element.skin_id, link);
    // A tour may have hundreds of such hotspots, and the cause is their template.
    if (auto* hotspot = HotspotActedIn(element); hotspot && hotspot->url == link)
        what = fmt::format("Hotspots with the skin id \"{}\" do nothing where they link to web pages or files",
                           hotspot->skinid);
    SkinCreator::ReportMistake(what + ": a skin opens only the tour's own places");
}

void OpenNode(const SkinElement& element, std::string_view link, const std::string& view) {
    link = WithoutBraces(link);
    if (link == "$(goback)") return GoBackInHistory(view);
    std::string node = link == "$(start)" ? TourState::open.startNode : std::string(link);
    if (TourState::NodeSetIndex(node) >= 0)
        Navigator::Get().OpenPanorama(node, view);
    else if (!node.empty())
        TellOfMissingNode(element, node);
}

void RunForHotspot(SkinElement& element, std::string_view commands, std::string hotspotId = {}) {
    if (auto* hotspot = HotspotActedIn(element); hotspot && (hotspotId.empty() || hotspotId == "me.hid"))
        hotspotId = hotspot->id;
    VRScript::ExecuteCommands(element.elementControl.Get(), commands, 0, hotspotId);
}

/// What stands behind "vrscript:", without the end of the wrapper that a skin's editor puts around code.
std::optional<std::string> TourScriptIn(std::string_view address) {
    static const Pattern start(R"(vrscript(?:-\w+)?:)", Pattern::IgnoreCase);
    static const Pattern wrapper(R"(\}\s*catch\s*\(e\)\s*\{\s*\}\s*void\s*\(0\)\s*;\s*$)");
    auto found = start.Find(address);
    if (!found) return {};
    address.remove_prefix(found->end);
    if (auto end = wrapper.Find(address)) address = address.substr(0, end->start);
    return std::string(Trim(address));
}

/// Pages get the script unchanged. Otherwise the player looks for the few calls that it knows.
void HandToPages(SkinElement& element, std::string_view script, std::string_view targetId) {
    auto targets = targetId.empty() ? std::vector<Ref<SkinElement>>() : GetSkinElementsById(&element, targetId);
    bool allArePages = !targets.empty();
    for (auto& target : targets) {
        auto* page = target ? target->Get<WebPageRole>() : nullptr;
        if (!(allArePages = page != nullptr)) break;
        page->ExecuteJavaScript(script);
    }
    if (!allArePages) SkinJavascript::Execute(element, script);
}

void RunJavascriptLink(SkinElement& element, std::string script, std::string_view target) {
    static const Pattern prefix(R"(^javascript:\s*(""\s*;)?\s*)", Pattern::IgnoreCase);
    static const Pattern runScript(
        R"x(lumo\.RunScript\s*\(\s*(?:"((?:[^"\\]++|\\.)*+)"|'((?:[^'\\]++|\\.)*+)')\s*(?:,\s*([^)]*))?\s*\))x",
        Pattern::IgnoreCase);
    if (auto found = prefix.Find(script)) script.erase(0, found->end);
    if (auto call = runScript.Find(script))
        RunForHotspot(element, Replace((*call)[1], "\\\"", "\"") + Replace((*call)[2], "\\'", "'"),
                      LUMOCommands::CleanParam((*call)[3]));
    else if (StartsWithIgnoringCase(script, "lumo."))
        LUMOCommands::ExecuteFromString(element.elementControl.Get(), script);
    else
        HandToPages(element, script, target);
}

void SetVariableByAction(SkinElement& element, const ElementAction& action) {
    int operation = ReadInteger(action.actionvalue).value_or(0);
    if (operation < 0 || operation > int(VariableOperation::Not)) return;
    HotspotVariables::SetFor(element, action.actiontarget, FormatSealed(action.actionvalue2, element),
                             VariableOperation(operation));
}

} // namespace

void SkinActions::GotoUrl(SkinElement& element, std::string_view address, std::string_view target) {
    if (auto script = TourScriptIn(address))
        return RunForHotspot(element, FormatSealed(ProjectTranslation::GetTranslation(*script), element));
    // Text that a viewer typed stays sealed until the kind of link is known.
    std::string link = FormatSealed(ProjectTranslation::GetTranslation(address), element);
    if (link.starts_with('{') && link.ends_with('}'))
        OpenNode(element, Unseal(link), ViewTarget(element, target));
    else if (StartsWithIgnoringCase(link, "javascript:"))
        RunJavascriptLink(element, link, FormatPlaceholders(target, element));
    else
        TellOfDeadLink(element, link);
}

void SkinActions::CheckNames(const SkinElement& element, const ElementAction& action) {
    if (action.type == "setvariablevalue")
        if (std::string meant = HotspotVariables::MeantBy(action.actiontarget); !meant.empty())
            SkinCreator::ReportMistake(
                fmt::format("An action of \"{}\" sets \"{}\", which is not declared: is \"{}\" meant?", element.skin_id,
                            action.actiontarget, meant));
    const std::string& language = action.actionvalue;
    bool chooses = action.type == "changelanguage" && !language.empty() && language.find('$') == language.npos;
    if (chooses && ProjectTranslation::tourLanguages.Size() > 0 && !ProjectTranslation::HasLanguage(language))
        SkinCreator::ReportMistake(
            fmt::format("An action of \"{}\" chooses the language \"{:.60}\", which the tour doesn't have",
                        element.skin_id, language));
}

void SkinActions::CheckLink(const SkinElement& element, const ElementAction& action) {
    const std::string& link = action.actionvalue;
    bool runs = action.type == "runscript", opensNode = action.type == "gotonext";
    if (!runs && !opensNode && action.type != "gotourl") return;
    auto script = runs ? link : TourScriptIn(link);
    if (script) {
        std::string place = fmt::format("The element \"{}\": in a script, ", element.skin_id);
        for (auto* find : {LUMOCommands::FindMistakes, ScriptNames::FindMistakes})
            for (auto& mistake : find(*script)) SkinCreator::ReportMistake(place + mistake);
    }
    // What a placeholder stands for is known only when the action runs.
    bool isNode = opensNode || (link.starts_with('{') && link.ends_with('}'));
    if (script || link.find('$') != link.npos) return;
    std::string_view node = WithoutBraces(link);
    if (isNode && !node.empty() && TourState::NodeSetIndex(std::string(node)) < 0) TellOfMissingNode(element, node);
    if (!isNode && !StartsWithIgnoringCase(link, "javascript:")) TellOfDeadLink(element, link);
}

SkinActions::Table SkinActions::TourActions() {
    return {{"gotourl", [](SkinElement& element,
                           const ElementAction& action) { GotoUrl(element, action.actionvalue, action.actionvalue2); }},
            {"gotonext",
             [](SkinElement& element, const ElementAction& action) {
                 OpenNode(element, FormatPlaceholders(action.actionvalue, element),
                          ViewTarget(element, action.actionvalue2));
             }},
            {"runscript",
             [](SkinElement& element, const ElementAction& action) {
                 VRScript::ExecuteCommands(element.elementControl.Get(), action.actionvalue, 0, element.skin_id);
             }},
            {"setvariablevalue", SetVariableByAction},
            {"changelanguage", [](SkinElement& element, const ElementAction& action) {
                 ProjectTranslation::SetLanguage(FormatPlaceholders(action.actionvalue, element));
             }}};
}

} // namespace lumora
