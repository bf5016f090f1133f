#pragma once

#include "engine/base/Ref.h"
#include "skin/logic/ElementCondition.h"

namespace lumora {

/// The `<logicblock>` of a variable: it takes the value of the first expression that holds, or else its first value.
/// An additive number is its first value and those of all that hold.
class VariableLogic final : public Referable {
public:
    /// It follows what it tests for as long as it lives.
    VariableLogic(const CustomVariable& variable, const pugi::xml_node& logicblock);
    void ReEvaluateVariableLogic();
    /// Once a frame. It writes only another outcome, so that what an action has set stays until then.
    void Poll();

private:
    std::string Outcome() const;

    std::string name, initvalue, written;
    std::vector<ElementExpression> expressions;
    bool additivemode = false, needsPolling = false;
};

} // namespace lumora
