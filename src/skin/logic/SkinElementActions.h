#pragma once

#include "engine/scene/Object.h"
#include "skin/logic/ElementAction.h"

#include <pugixml.hpp>

#include <deque>
#include <string_view>

namespace lumora {

/// Adds the components for an element's `<action>`, `<logicblock>` and `<modifier>` children, as far as it has any.
void ReadElementRules(SkinElement& element, const pugi::xml_node& node);
/// Lets its logic, its actions and its modifiers begin, and scripts find it. The last step of InitElement.
void StartElementRules(SkinElement& element);

/// What an element does when something happens to it, or to the tour.
class SkinElementActions : public Component {
public:
    /// Adds an action behind the existing ones: `Add(element, {.source = "click", .type = "runscript", .actionvalue =
    /// text})`.
    static void Add(SkinElement& element, ElementAction action);
    /// Events before this call are ignored.
    void InitActions() { actionsInitialized = true; }

    bool HasActions(std::string_view source) const;
    /// Runs the actions for this source in their order, if their filters are true: "click", "activate", "mediaended".
    void HandleActions(std::string_view source);

private:
    void WatchVariable(const std::string& name);
    void Run(std::string_view source, std::string_view variable);

    Ref<SkinElement> element;
    std::deque<ElementAction> actions;
    bool actionsInitialized = false;
};

} // namespace lumora
