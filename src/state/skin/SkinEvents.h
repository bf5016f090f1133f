#pragma once

#include "engine/base/Event.h"
#include "state/skin/SkinTriggers.h"

#include <functional>
#include <string>
#include <string_view>

namespace lumora {

/// What happens, told to a running skin. Without a skin nobody listens.
class SkinEvents {
public:
    /// With an empty item every listener of this type hears it. One that leads to the next more than 15 deep is a
    /// circle: nothing more is told until the next tour, and the user reads why.
    static void InvokeEvent(std::string_view type, std::string_view item = {});
    /// Elements do what their author bound to this source.
    static void InvokeActionSource(std::string_view type);
    /// Now when the skin has run, else as soon as it has. Without a skin, never.
    static void InvokeActionSourceDeferred(std::string_view type);

    /// While a skin is built, events and action sources are dropped.
    static inline bool deferEventsDuringParse = false;
    /// For a circle that somebody else has found.
    static void SuspendActions(std::string_view reason);

    /// Until its owner ends. It costs only those who tell this item; that of a variable counts in any letter case.
    static void RegisterElementEvent(const Referable& owner, std::string_view type, std::string_view item,
                                     std::function<void()> action);
    /// For every item.
    static void RegisterGlobalEvent(const Referable& owner, std::string_view type, std::function<void()> action);
    /// The skin carries out the actions of its elements.
    static inline Event<const std::string& /*type*/> onActionSource;

    /// A node has opened, with the skin built: elements learn all about it, and what was deferred is told.
    static void RunSkin();
    /// Forgets all listeners but those of `onActionSource`: a new tour.
    static void Reset();
};

} // namespace lumora
