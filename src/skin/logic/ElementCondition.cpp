#include "skin/logic/ElementCondition.h"

#include "engine/base/Xml.h"
#include "foundation/storage/LogOnce.h"
#include "skin/logic/ElementTexts.h"
#include "skin/logic/HotspotVariables.h"
#include "skin/reading/SkinCreator.h"
#include "state/skin/SkinEvents.h"
#include "state/skin/SkinPlaceholders.h"
#include "state/skin/SkinVariables.h"

#include <fmt/format.h>

namespace lumora {

namespace {

std::string FilledInFor(std::string_view text, const SkinElement* element) {
    return element ? FormatPlaceholders(text, *element) : SkinPlaceholders::FormatWithPlaceholders(text);
}

std::optional<ComparedValue> ValueOfVariable(const std::string& name, const SkinElement* element) {
    if (auto* own = element ? HotspotVariables::Find(*element, name) : nullptr) return *own;
    if (auto* variable = SkinVariables::GetVariable(name)) {
        if (!SkinVariables::IsLive(name)) return *variable;
        return CustomVariable::Make(name, variable->type, SkinVariables::GetValue(name));
    }
    if (auto type = HotspotVariables::DeclaredType(name)) return CustomVariable::Make(name, *type, {});
    return {};
}

} // namespace

void ConditionInputs::AddVariable(const std::string& name) {
    events.emplace("variable", name);
    needsPolling |= SkinVariables::IsLive(name);
}

void ConditionInputs::AddPlaceholdersOf(std::string_view text) {
    auto names = SkinPlaceholders::NamedIn(text);
    for (auto& name : names.variables) AddVariable(name);
    for (auto& token : names.tokens) events.emplace("placeholder", token);
    needsPolling |= SkinPlaceholders::HasDynamicPlaceholders(text);
}

void ConditionInputs::Watch(const Referable& owner, const std::function<void()>& action) const {
    for (auto& [type, item] : events) SkinEvents::RegisterElementEvent(owner, type, item, action);
}

ElementCondition::ElementCondition(const pugi::xml_node& node)
    : joinsWithAnd(node.child_value("logicoperator") == std::string_view("and")),
      logictrigger(node.child_value("logictrigger")), variablename(node.child_value("variablename")),
      placeholdername(node.child_value("placeholdername")),
      logiccomparison(VariableComparer::Named(node.child_value("logiccomparison"))),
      comparevalue(ComparedValue::Written(InnerText(node.child("comparevalue")))),
      hasPlaceholder(comparevalue.text.find('$') != std::string::npos) {
    if (logiccomparison == Comparison::Unknown)
        SkinCreator::ReportMistake(node, fmt::format("a condition compares by \"{:.60}\", which is not known",
                                                     node.child_value("logiccomparison")));
    if (logictrigger == "variable" && !SkinVariables::HasVariable(variablename) &&
        !HotspotVariables::DeclaredType(variablename)) {
        LogOnce(fmt::format("[ElementCondition] The skin doesn't declare the variable \"{:.60}\"", variablename));
        if (std::string meant = HotspotVariables::MeantBy(variablename); !meant.empty())
            SkinCreator::ReportMistake(
                node,
                fmt::format("a condition tests \"{}\", which is not declared: is \"{}\" meant?", variablename, meant));
    }
    if (logictrigger == "variable" || logictrigger == "placeholder") return;
    if (logictrigger[0] >= '0' && logictrigger[0] <= '9') logictrigger.insert(0, "_");
    trigger = TriggerDataAccessors::Find(logictrigger);
    if (!trigger)
        SkinCreator::ReportMistake(node, fmt::format("a condition tests \"{:.60}\", which is not known", logictrigger));
}

std::optional<ComparedValue> ElementCondition::Value(const SkinElement* element) const {
    if (trigger) return trigger->value(element);
    if (logictrigger == "variable") return ValueOfVariable(variablename, element);
    if (logictrigger == "placeholder" && !placeholdername.empty()) return FilledInFor(placeholdername, element);
    return {};
}

std::optional<bool> ElementCondition::Holds(const SkinElement* element) const {
    auto value = Value(element);
    if (!value) return {};
    if (!hasPlaceholder) return VariableComparer::Holds(*value, logiccomparison, comparevalue);
    return VariableComparer::Holds(*value, logiccomparison,
                                   ComparedValue::Written(FilledInFor(comparevalue.text, element)));
}

void ElementCondition::AddInputs(ConditionInputs& inputs) const {
    inputs.AddPlaceholdersOf(comparevalue.text);
    if (logictrigger == "variable") inputs.AddVariable(variablename);
    if (logictrigger == "placeholder") inputs.AddPlaceholdersOf(placeholdername);
    if (!trigger) return;
    if (trigger->changes == Trigger::WithEvent || trigger->changes == Trigger::WithNode)
        inputs.events.emplace(logictrigger, "generic");
    if (trigger->changes == Trigger::WithNode) inputs.events.emplace("nodechanged", "generic");
    inputs.needsPolling |= trigger->changes == Trigger::Always;
}

ElementExpression::ElementExpression(const pugi::xml_node& node) : newvalue(InnerText(node.child("newvalue"))) {
    for (auto& condition : node.children("condition")) conditions.emplace_back(condition);
}

std::vector<ElementExpression> ElementExpression::ReadAll(const pugi::xml_node& parent, const char* name) {
    std::vector<ElementExpression> all;
    for (auto& node : parent.children(name)) all.emplace_back(node);
    return all;
}

bool ElementExpression::Holds(const SkinElement* element) const {
    bool last = false;
    for (auto& condition : conditions) {
        auto holds = condition.Holds(element);
        if (!holds) continue;
        last = *holds;
        if (last != condition.joinsWithAnd) break;
    }
    return last;
}

void ElementExpression::AddInputs(ConditionInputs& inputs) const {
    for (auto& condition : conditions) condition.AddInputs(inputs);
    inputs.AddPlaceholdersOf(newvalue);
}

} // namespace lumora
