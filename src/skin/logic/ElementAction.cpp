#include "skin/logic/ElementAction.h"

#include "engine/base/Texts.h"
#include "engine/base/Xml.h"
#include "skin/logic/ActionValues.h"

#include <algorithm>

namespace lumora {

ElementAction ElementAction::Read(const pugi::xml_node& node) {
    auto text = [&](const char* name) { return InnerText(node.child(name)); };
    return {.source = text("source"),
            .type = text("type"),
            .actionvalue = Replace(text("actionvalue"), "me.ggTag", "$(ctag)"),
            .actionvalue2 = text("actionvalue2"),
            .actiontarget = text("actiontarget"),
            .actionvariablename = text("actionvariablename"),
            .transition = ReadTransition(node, "actiontransition"),
            .filterexpressions = ElementExpression::ReadAll(node, "filterexpression"),
            .written = node};
}

bool ElementAction::CheckActionFilter(const SkinElement& element) const {
    return filterexpressions.empty() ||
           std::ranges::any_of(filterexpressions, [&](auto& filter) { return filter.Holds(&element); });
}

} // namespace lumora
