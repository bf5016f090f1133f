/*
 * Computes a variable's value from an ordered list of conditional expressions and writes it to
 * SkinVariables. The constructor gathers what the conditions depend on and watches it, so that a
 * change leads to ReEvaluateVariableLogic; Poll serves the inputs that need to be asked. Both rely
 * on Outcome, and the last result is kept for comparison.
 */
#include "skin/logic/VariableLogic.h"

#include "engine/base/Texts.h"
#include "skin/logic/ActionValues.h"
#include "state/skin/SkinPlaceholders.h"
#include "state/skin/SkinVariables.h"

namespace lumora {

VariableLogic::VariableLogic(const CustomVariable& variable, const pugi::xml_node& logicblock)
    : name(variable.name), initvalue(variable.SealedValue()),
      expressions(ElementExpression::ReadAll(logicblock, "expression")),
      additivemode(variable.type == VariableType::Number &&
                   CustomVariable::ReadBoolean(logicblock.child_value("additivemode"))) {
    ConditionInputs inputs;
    for (auto& expression : expressions) expression.AddInputs(inputs);
    inputs.Watch(*this, [this] { ReEvaluateVariableLogic(); });
    needsPolling = inputs.needsPolling;
    for (auto& [type, item] : inputs.events)
        if (type == "variable") tested.push_back(item);
}

bool VariableLogic::Tests(std::string_view variable) const {
    return std::ranges::any_of(tested, [&](auto& name) { return EqualsIgnoringCase(name, variable); });
}

// With a first value of 2 and true expressions worth 3 and 4, additive mode gives 9. Otherwise the
// first true one ends the search and gives 3.
std::string VariableLogic::Outcome() const {
    float sum = NumberOr(initvalue, 0);
    for (auto& expression : expressions) {
        if (!expression.Holds(nullptr)) continue;
        if (!additivemode) return SkinPlaceholders::FormatSealed(expression.newvalue);
        sum += NumberOr(SkinPlaceholders::FormatWithPlaceholders(expression.newvalue), 0);
    }
    return additivemode ? WriteNumber(sum) : initvalue;
}

void VariableLogic::ReEvaluateVariableLogic() {
    // Stored before the variable is set, because this object may be gone when that call returns.
    written = Outcome();
    // The texts are copied: a listener may end the skin, and this object with it.
    SkinVariables::SetVariableValue(std::string(name), VariableOperation::Set, std::string(written), true);
}

void VariableLogic::Poll() {
    if (needsPolling && Outcome() != written) ReEvaluateVariableLogic();
}

} // namespace lumora
