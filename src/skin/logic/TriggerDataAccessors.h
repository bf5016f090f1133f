#pragma once

#include "LUMO-Skin-Core/VariableComparer.h"

#include <string_view>

namespace lumora {

class SkinElement;

/// A fact about the player, view, tour, node or element that conditions can test.
struct Trigger {
    /// How logic learns about a change.
    enum Changes {
        Never,
        WithEvent,   ///< by an event with the trigger's name
        WithElement, ///< code that changes the element marks its logic as dirty
        WithNode,    ///< the same, and also for each node
        Always       ///< logic asks in each frame
    };
    std::string_view name;
    Changes changes;
    /// Without an element, facts about elements are 0 or false.
    ComparedValue (*value)(const SkinElement* element);
};

class TriggerDataAccessors {
public:
    /// Null for an unknown name.
    static const Trigger* Find(std::string_view name);
};

} // namespace lumora
