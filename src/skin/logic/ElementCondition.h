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

/// The events and facts that can change the result of some conditions.
struct ConditionInputs {
    void AddVariable(const std::string& name);
    void AddPlaceholdersOf(std::string_view text);
    /// Runs `action` for each of the events, until the owner ends.
    void Watch(const Referable& owner, const std::function<void()>& action) const;

    /// Type and item.
    std::set<std::pair<std::string, std::string>> events;
    /// On: a value can change without an event.
    bool needsPolling = false;
};

/// A `<condition>`: compares a variable, a placeholder or a trigger with a value.
class ElementCondition {
public:
    explicit ElementCondition(const pugi::xml_node& node);
    /// Empty when the condition tests something that does not exist. In the logic of variables there is no element.
    std::optional<bool> Holds(const SkinElement* element) const;
    void AddInputs(ConditionInputs& inputs) const;

    /// The condition is joined to the next one by "and"; otherwise by "or".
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
    /// Reads all children with this name.
    static std::vector<ElementExpression> ReadAll(const pugi::xml_node& parent, const char* name);
    /// Evaluated strictly from left to right: a false condition before an "and", or a true one before an "or", ends the
    /// evaluation. Without conditions the result is false.
    bool Holds(const SkinElement* element) const;
    void AddInputs(ConditionInputs& inputs) const;

    std::vector<ElementCondition> conditions;
    /// The value that logic sets while the expression is true.
    std::string newvalue;
};

} // namespace lumora
