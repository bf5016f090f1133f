#pragma once

#include "engine/scene/Object.h"

#include <pugixml.hpp>

#include <string_view>

namespace lumora {

class SkinElement;

/// Gives an element what its `<action>`, `<logicblock>` and `<modifier>` children ask for, and nothing where it has
/// none.
void ReadElementRules(SkinElement& element, const pugi::xml_node& node);
/// Lets its logic, its actions and its modifiers begin. The last step of InitElement.
void StartElementRules(SkinElement& element);

/// What an element does when something happens to it, or to the tour.
class SkinElementActions : public Component {
public:
    bool HasActions(std::string_view source) const;
    /// Runs those of this source in their order, as far as their filters hold: "click", "activate", "mediaended".
    void HandleActions(std::string_view source);
};

} // namespace lumora
