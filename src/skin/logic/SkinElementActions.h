#pragma once

#include "engine/scene/Object.h"
#include "skin/logic/ElementAction.h"

#include <pugixml.hpp>

#include <deque>
#include <string_view>

namespace lumora {

/// Gives an element what its `<action>`, `<logicblock>` and `<modifier>` children ask for, and nothing where it has
/// none.
void ReadElementRules(SkinElement& element, const pugi::xml_node& node);
/// Lets its logic, its actions and its modifiers begin, and scripts find it. The last step of InitElement.
void StartElementRules(SkinElement& element);

/// What an element does when something happens to it, or to the tour.
class SkinElementActions : public Component {
public:
    /// Behind those that the element has: `Add(element, {.source = "click", .type = "runscript", .actionvalue =
    /// text})`.
    static void Add(SkinElement& element, ElementAction action);
    /// What happens before this is lost.
    void InitActions() { actionsInitialized = true; }

    bool HasActions(std::string_view source) const;
    /// Runs those of this source in their order, as far as their filters hold: "click", "activate", "mediaended".
    void HandleActions(std::string_view source);

private:
    void WatchVariable(const std::string& name);
    void Run(std::string_view source, std::string_view variable);

    Ref<SkinElement> element;
    std::deque<ElementAction> actions;
    bool actionsInitialized = false;
};

} // namespace lumora
