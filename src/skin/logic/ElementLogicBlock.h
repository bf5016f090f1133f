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
    void CheckAbsoluteExpressions(SkinElement& element);
    void CheckAdditiveExpressions(SkinElement& element);
    /// Without a value: the authored one.
    void Apply(SkinElement& element, const std::string* value);

    const LogicProperty* logicproperty = nullptr;
    std::vector<ElementExpression> expressions;
    Transition transition;
    bool additivemode = false;

    bool checked = false;
    /// With its placeholders filled in; none while the property is as authored.
    std::optional<std::string> currentResolvedValue;
};

} // namespace lumora
