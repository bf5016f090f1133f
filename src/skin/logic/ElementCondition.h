#pragma once

#include "LUMO-Skin-Core/VariableComparer.h"
#include "skin/logic/TriggerDataAccessors.h"

#include <pugixml.hpp>

#include <functional>
#include <optional>
#include <set>
#include <string>
#include <vector>

namespace lumora {

class Referable;
class SkinElement;

/// What can change the outcome of some conditions.
struct ConditionInputs {
    void AddVariable(const std::string& name);
    void AddPlaceholdersOf(std::string_view text);
    /// Does this on each of the events, until its owner ends.
    void Watch(const Referable& owner, const std::function<void()>& action) const;

    /// Type and item.
    std::set<std::pair<std::string, std::string>> events;
    /// Something that changes without an event.
    bool needsPolling = false;
};

/// One `<condition>`: a variable, a placeholder or a trigger, held against a value.
class ElementCondition {
public:
    explicit ElementCondition(const pugi::xml_node& node);
    /// None for one that asks for something that is not there. The logic of variables has no element.
    std::optional<bool> Holds(const SkinElement* element) const;
    void AddInputs(ConditionInputs& inputs) const;

    /// How it is joined to the next one: by "and", or else by "or".
    bool joinsWithAnd = false;

private:
    std::optional<ComparedValue> Value(const SkinElement* element) const;

    std::string logictrigger, variablename, placeholdername;
    const Trigger* trigger = nullptr;
    Comparison logiccomparison = Comparison::Unknown;
    ComparedValue comparevalue;
    bool hasPlaceholder = false;
};

/// The conditions of an action's filter, or of an expression in the logic of an element or a variable.
struct ElementExpression {
    explicit ElementExpression(const pugi::xml_node& node);
    /// All children of that name.
    static std::vector<ElementExpression> ReadAll(const pugi::xml_node& parent, const char* name);
    /// Strictly from left to right: what fails before an "and", or holds before an "or", decides. Without conditions
    /// it fails.
    bool Holds(const SkinElement* element) const;
    void AddInputs(ConditionInputs& inputs) const;

    std::vector<ElementCondition> conditions;
    /// What logic sets while it holds.
    std::string newvalue;
};

} // namespace lumora
