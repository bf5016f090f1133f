/*
 * Puts the logic blocks of one element into indented plain text, a line for each block, below it
 * its expressions, and below those their conditions.
 */
#include "skin/logic/LogicBlockText.h"

#include <fmt/format.h>

namespace lumora {

std::string GetStringFromLogicBlock(const pugi::xml_node& element) {
    std::string text;
    // The child names fill the form's braces in their order. A child that is missing gives an
    // empty string, so its place stays blank.
    auto add = [&text]<class... Names>(fmt::format_string<Names...> form, const pugi::xml_node& node, Names... names) {
        text += fmt::format(form, node.child_value(names)...);
    };
    for (auto& block : element.children("logicblock")) {
        add("Logicblock for: {} / Default: {} / Time: {}", block, "logicproperty", "defaultvalue", "transitiontime");
        for (auto& expression : block.children("expression")) {
            add("\n Expression / New value: {}", expression, "newvalue");
            for (auto& condition : expression.children("condition"))
                add("\n  Condition: {} ({}{}) {} {} {}", condition, "logictrigger", "placeholdername", "variablename",
                    "logiccomparison", "comparevalue", "logicoperator");
        }
        text += "\n";
    }
    return text;
}

} // namespace lumora
