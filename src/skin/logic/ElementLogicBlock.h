#pragma once

#include "skin/elements/SkinElement.h"
#include "skin/logic/ElementCondition.h"

#include <optional>
#include <string>
#include <vector>

namespace lumora {

struct LogicProperty;

/// A `<logicblock>` of an element. It sets a property to the value of the first true expression, or to the authored
/// value plus the values of all true expressions.
class ElementLogicBlock {
public:
    /// Empty for a property that the player does not have.
    static std::optional<ElementLogicBlock> Read(const pugi::xml_node& node, const SkinElement& element);
    /// Sets the property when the result has changed since the last time, or `anyway`.
    void Check(SkinElement& element, bool anyway = false);
    void AddInputs(ConditionInputs& inputs) const;

private:
    const LogicProperty* logicproperty = nullptr;
    std::vector<ElementExpression> expressions;
    Transition transition;
    bool additivemode = false;

    // The last result: the true expression, and the values of all true ones with their placeholders filled in.
    const ElementExpression* currentState = nullptr;
    std::vector<std::string> currentResolvedValues;
};

} // namespace lumora
