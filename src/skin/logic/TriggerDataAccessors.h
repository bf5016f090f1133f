#pragma once

#include "LUMO-Skin-Core/VariableComparer.h"

#include <string_view>

namespace lumora {

class SkinElement;

/// A fact of player, view, tour, node or element that conditions can test.
struct Trigger {
    /// How those who test it learn of a change.
    enum Changes {
        Never,
        WithEvent,   ///< of its name
        WithElement, ///< whoever changes the element marks its logic as dirty
        WithNode,    ///< the same, and with each node
        Always       ///< they ask in each frame
    };
    std::string_view name;
    Changes changes;
    /// Without an element, what is about one is 0 or false.
    ComparedValue (*value)(const SkinElement* element);
};

class TriggerDataAccessors {
public:
    /// Null for none.
    static const Trigger* Find(std::string_view name);
};

} // namespace lumora
