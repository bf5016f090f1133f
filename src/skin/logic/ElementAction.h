#pragma once

#include "skin/elements/SkinElement.h"
#include "skin/logic/ElementCondition.h"

#include <string>
#include <vector>

namespace lumora {

/// One `<action>`: when it runs, what it does, and to what.
struct ElementAction {
    static ElementAction Read(const pugi::xml_node& node);
    bool CheckActionFilter(const SkinElement& element) const;

    std::string source, type;
    std::string actionvalue, actionvalue2, actiontarget;
    /// The variable that the source "variablechanged" means.
    std::string actionvariablename;
    Transition transition;
    /// It runs when there is none, or when one of them holds.
    std::vector<ElementExpression> filterexpressions;
};

} // namespace lumora
