#pragma once

#include "skin/elements/SkinElement.h"
#include "skin/logic/ElementCondition.h"

#include <string>
#include <vector>

namespace lumora {

/// An `<action>`: when it runs, what it does, and to which elements.
struct ElementAction {
    static ElementAction Read(const pugi::xml_node& node);
    bool CheckActionFilter(const SkinElement& element) const;

    std::string source, type;
    std::string actionvalue, actionvalue2, actiontarget;
    /// The variable for the source "variablechanged".
    std::string actionvariablename;
    Transition transition;
    /// The action runs when there is no filter, or when one of these is true.
    std::vector<ElementExpression> filterexpressions;
    /// Where the skin has it; empty for an action that a script or the player has added.
    pugi::xml_node written;
};

} // namespace lumora
