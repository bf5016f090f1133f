#pragma once

#include "engine/base/Event.h"

#include <functional>
#include <string>
#include <string_view>

namespace lumora {

/// What happens, told to a running skin. Without a skin nobody listens.
class SkinEvents {
public:
    /// With an empty item every listener of this type hears it. Nested more than 15 deep, it stops and says so.
    static void InvokeEvent(std::string_view type, std::string_view item = {});
    static void InvokeActionSource(std::string_view type);
    /// Now when the skin has run, else as soon as it has.
    static void InvokeActionSourceDeferred(std::string_view type);

    static void RegisterElementEvent(const Referable& owner, std::string_view type, std::string_view item,
                                     std::function<void()> action);
    static void RegisterGlobalEvent(const Referable& owner, std::string_view type, std::function<void()> action);

    /// The skin has been built and runs from now on: what was deferred is told.
    static void MarkRun();
    static void Reset();
};

/// The node's facts that a skin's triggers test.
struct TriggerData {
    std::string nodeId, tags;
    int numpoinths = 0;
    bool has3dModel = false;
};

class SkinTriggers {
public:
    static inline TriggerData data;
    static inline Event<> onLoadingEnded;
    static void SetTriggerData(const std::string& nodeId);
    static void FireTileLoadingStarted();
    static void FireTileLoadingEnded();
    static void FireLoadingEnded();
};

} // namespace lumora
