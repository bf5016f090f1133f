#pragma once

#include "engine/base/Ref.h"
#include "skin/logic/ElementCondition.h"

namespace lumora {

/// The `<logicblock>` of a variable. The variable gets the value of the first true expression, or else its first value.
/// An additive number gets its first value plus the values of all true expressions.
class VariableLogic final : public Referable {
public:
    /// Watches the values that its conditions test, for as long as it lives.
    VariableLogic(const CustomVariable& variable, const pugi::xml_node& logicblock);
    void ReEvaluateVariableLogic();
    /// Call this once a frame. It writes only changed results, so a value that an action has set stays until then.
    void Poll();
    const std::string& Name() const { return name; }
    /// Whether the value depends on this other variable.
    bool Tests(std::string_view variable) const;

private:
    std::string Outcome() const;

    std::string name, initvalue, written;
    std::vector<std::string> tested;
    std::vector<ElementExpression> expressions;
    bool additivemode = false, needsPolling = false;
};

} // namespace lumora
