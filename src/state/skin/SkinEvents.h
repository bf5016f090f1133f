#pragma once

#include "engine/base/Event.h"
#include "state/skin/SkinTriggers.h"

#include <functional>
#include <string>
#include <string_view>

namespace lumora {

/// Events of the tour for a running skin, and for hotspots whose texts name variables.
class SkinEvents {
public:
    /// With an empty item, every listener to this type is called. When events lead to others more than 15 deep, they go
    /// in a circle: then no event is raised until the next tour, and the user is told why.
    static void InvokeEvent(std::string_view type, std::string_view item = {});
    /// Runs the actions that the skin's author has bound to this source.
    static void InvokeActionSource(std::string_view type);
    /// Runs them now if the skin has run, else as soon as it has; without a skin, never.
    static void InvokeActionSourceDeferred(std::string_view type);

    /// While a skin is built, events and action sources are dropped.
    static inline bool deferEventsDuringParse = false;
    /// Stops events until the next tour, as for a circle: for callers that have found one themselves.
    static void SuspendActions(std::string_view reason);

    /// Listens until the owner ends. Only raising this very item costs time. The names of variables count in any letter
    /// case.
    static void RegisterElementEvent(const Referable& owner, std::string_view type, std::string_view item,
                                     std::function<void()> action);
    /// Listens to events for every item.
    static void RegisterGlobalEvent(const Referable& owner, std::string_view type, std::function<void()> action);
    /// Heard by the skin, which runs the actions of its elements.
    static inline Event<const std::string& /*type*/> onActionSource;

    /// Call this when a node has opened and the skin is built: all elements are brought up to date, and deferred action
    /// sources run.
    static void RunSkin();
    /// Removes all listeners but those of `onActionSource`, before a new tour.
    static void Reset();
};

} // namespace lumora
