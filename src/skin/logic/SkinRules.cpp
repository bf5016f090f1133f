#include "skin/logic/SkinRules.h"

#include "LUMO-Skin-Core/SealedText.h"
#include "engine/base/Json.h"
#include "engine/base/Log.h"
#include "engine/base/Texts.h"
#include "engine/base/Xml.h"
#include "foundation/language/ProjectTranslation.h"
#include "foundation/ports/EventManager.h"
#include "foundation/ports/GuidedSession.h"
#include "skin/SkinGlobals.h"
#include "skin/logic/HotspotVariables.h"
#include "skin/logic/MediaMirror.h"
#include "skin/logic/SkinElementActions.h"
#include "skin/logic/SkinElementLogic.h"
#include "skin/logic/VariableLogic.h"
#include "skin/types/SkinElementText.h"
#include "state/skin/SkinEvents.h"
#include "state/skin/SkinLoadState.h"
#include "state/skin/SkinPlaceholders.h"
#include "state/skin/SkinVariables.h"
#include "state/tour/TourState.h"
#include "ui/web/PageFrame.h"
#include "ui/web/TourPages.h"

#include <nlohmann/json.hpp>

#include <set>

namespace lumora {

namespace {

std::vector<std::unique_ptr<VariableLogic>> variableLogics;
MediaMirror mediaMirror;

/// The pointers are fetched by number, since a step may end the skin.
void ForVariableLogics(void (VariableLogic::*step)()) {
    for (size_t at = 0; at < variableLogics.size(); at++) (*variableLogics[at].*step)();
}

/// Variables to which nodes give values of their own.
std::set<std::string> VariablesOfNodes() {
    constexpr std::string_view custom = "userdata_custom_";
    std::set<std::string> names;
    for (auto& [id, node] : TourState::open.panoDict)
        for (auto& [key, value] : node)
            if (key.starts_with(custom)) names.insert(Lower(key.substr(custom.size())));
    return names;
}

/// For an exposed variable, the value that the tour's author has set is in the script.
std::string InitialValueOf(const pugi::xml_node& variable, const std::string& name) {
    std::string value = InnerText(variable.child("initvalue"));
    if (CustomVariable::ReadBoolean(variable.child_value("expose")))
        for (auto& declared : SkinGlobals::skinJsData.Variables)
            if (declared.name == name) value = declared.value;
    return SkinPlaceholders::FormatSealed(value);
}

/// Returns whether the variable's logic is used.
bool ProcessVariableFromXml(const pugi::xml_node& node, const std::set<std::string>& ofNodes) {
    std::string name = node.child_value("name");
    if (name.empty()) return false;
    auto variable =
        CustomVariable::Make(name, CustomVariable::ParseType(node.child_value("type")), InitialValueOf(node, name));
    if (node.child_value("propertytype") == std::string_view("hotspot")) {
        HotspotVariables::Declare(variable);
        return false;
    }
    bool setByNodes = ofNodes.contains(Lower(name));
    // The first node opens before its skin is built. The value from the node is kept, converted to the type in the
    // skin.
    if (auto* given = setByNodes ? SkinVariables::GetVariable(name) : nullptr)
        variable.Apply(VariableOperation::Set, given->SealedValue());
    SkinVariables::SetVariable(std::move(variable));
    return !setByNodes;
}

void SetExposedVariables(const std::set<std::string>& ofNodes) {
    for (auto& [name, type, value, ignoreInState] : SkinGlobals::skinJsData.Variables) {
        if (!ignoreInState || HotspotVariables::DeclaredType(name) || ofNodes.contains(Lower(name))) continue;
        if (SkinVariables::HasVariable(name))
            SkinVariables::SetVariableValue(name, VariableOperation::Set, value, true);
        else
            SkinVariables::CreateVariable(name, type, value);
    }
}

void RunActionSource(const std::string& source) {
    GuidedSession::Unsent byTour(GuidedSession::Reach::ByTour);
    for (auto& element : SkinGlobals::SkinElements())
        if (element && element->elementActions) element->elementActions->HandleActions(source);
}

bool ShowsPageOfTour(const Object& object) {
    auto* frame = object.Get<PageFrame>();
    return frame && IsPageOfTour(frame->PageAddress());
}

/// Any page may set the variables that the skin has made. Only the tour's own pages may set the player's: they give
/// commands, and move the score that is reported.
void WebViewMessageReceived(Object& sender, const std::string& text) {
    auto message = ParseJson(text);
    std::string type, name;
    if (!message || !Fill(*message, "type", type))
        return Log::Warning("[SkinRules] A page has sent what is no message");
    if (type != "setVariableValue") return;
    const Json* given = FindMember(*message, "value");
    if (!given || !Fill(*message, "name", name)) return Log::Warning("[SkinRules] A page has sent no name or no value");
    std::string value = given->is_string() ? given->get<std::string>() : WriteJson(*given);
    bool isScript = Lower(name) == "vrscript";
    bool isPlayers = isScript || Lower(name) == "score" || Lower(name).starts_with("lumo_");
    if (!SkinVariables::HasVariable(name))
        return Log::Warning("[SkinRules] A page sets {:.60}, which is no variable", name);
    if (isPlayers && !ShowsPageOfTour(sender))
        return Log::Warning("[SkinRules] A page from elsewhere may not set {:.60}", name);
    SkinVariables::SetVariableValue(name, VariableOperation::Set, isScript ? value : Seal(value));
}

void ForgetRules() {
    variableLogics.clear();
    mediaMirror = {};
    SkinElementLogic::Reset();
    HotspotVariables::Reset();
}

} // namespace

void SkinRules::Awake() {
    if (!Claim(*this)) return;
    SkinGlobals::onReset.Add(*this, ForgetRules);
    SkinEvents::onActionSource.Add(*this, RunActionSource);
    EventManager::onWebViewMessage.Add(*this, WebViewMessageReceived);
    EventManager::onNextVisitor.Add(*this, [](bool) { HotspotVariables::Restart(); });
    ProjectTranslation::onLanguageChanged.Add(*this, [] {
        for (auto* type : {"language", "languagechanged"}) SkinEvents::InvokeEvent(type);
    });
}

void SkinRules::OnDestroy() {
    if (!Instance()) ForgetRules();
}

void SkinRules::DeclareVariables(const pugi::xml_node& skin) {
    SkinEvents::deferEventsDuringParse = true;
    const std::set<std::string> ofNodes = VariablesOfNodes();
    std::vector<pugi::xml_node> withLogic;
    for (auto& node : skin.children("variable"))
        if (ProcessVariableFromXml(node, ofNodes) && node.child("logicblock")) withLogic.push_back(node);
    SetExposedVariables(ofNodes);
    // Made before saved values are restored: so the logic returns to a variable's first value, and not to a restored
    // one.
    for (auto& node : withLogic)
        if (auto* variable = SkinVariables::GetVariable(node.child_value("name")))
            variableLogics.push_back(std::make_unique<VariableLogic>(*variable, node.child("logicblock")));
    onVariablesDeclared();
    EvaluateVariables();
}

void SkinRules::EvaluateVariables() { ForVariableLogics(&VariableLogic::ReEvaluateVariableLogic); }

void SkinRules::Begin() {
    SkinEvents::deferEventsDuringParse = false;
    if (Instance())
        SkinEvents::RegisterElementEvent(*Instance(), "variable", "lumo_media_target",
                                         [] { mediaMirror.UpdateMediaTargetVariables(); });
    // Events were dropped while the elements were built, so all logic is evaluated now.
    EvaluateVariables();
    for (auto& element : SkinGlobals::SkinElements())
        if (element && element->elementLogic) element->elementLogic->CheckLogicBlocks();
    for (auto* source : {"init", "viewerinit"}) SkinEvents::InvokeActionSource(source);
}

void SkinRules::Step() {
    ForVariableLogics(&VariableLogic::Poll);
    SkinElementLogic::CheckDirtyAndPolled();
    mediaMirror.UpdateMediaTargetVariables();
    SkinElementText::TellOfUnfilledNames();
}

std::vector<std::string> SkinRules::VariablesChangedBy(std::string_view variable) {
    std::vector<std::string> changed{std::string(variable)};
    for (size_t at = 0; at < changed.size(); at++)
        for (auto& logic : variableLogics)
            if (logic->Tests(changed[at]) && !std::ranges::count(changed, logic->Name()))
                changed.push_back(logic->Name());
    return changed;
}

} // namespace lumora
