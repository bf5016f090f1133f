#pragma once

#include "skin/elements/SkinElement.h"
#include "skin/logic/ElementCondition.h"

#include <optional>
#include <string>
#include <vector>

namespace lumora {

struct LogicProperty;

/// One `<logicblock>` of an element: a property takes the value of the first expression that holds, or its authored
/// value and those of all that hold.
class ElementLogicBlock {
public:
    /// None for a property that the player does not have.
    static std::optional<ElementLogicBlock> Read(const pugi::xml_node& node, const SkinElement& element);
    /// Sets the property when the outcome is another than the last time.
    void Check(SkinElement& element);
    void AddInputs(ConditionInputs& inputs) const;

private:
    const LogicProperty* logicproperty = nullptr;
    std::vector<ElementExpression> expressions;
    Transition transition;
    bool additivemode = false;

    // What has been set: the last expression that held, and the values of all that did, with their placeholders filled
    // in.
    const ElementExpression* currentState = nullptr;
    std::vector<std::string> currentResolvedValues;
};

} // namespace lumora
