#pragma once

#include "engine/base/Event.h"

#include <string>

namespace lumora {

/// The facts of the open node that a skin's conditions test.
struct TriggerData {
    std::string nodeId;
    /// The node's tags with "|" between them.
    std::string tags;
    int nodescount = 0;
    bool IsTour() const { return nodescount > 1; }
    /// The point hotspots of this node. Code that builds one adds it here.
    int numpoinths = 0;
    bool has3dModel = false;
    /// 1: a model made of surfaces, 2: a cloud of splats.
    int modelType = 0;
};

/// Tells a skin, by events, which of those facts may have changed.
class SkinTriggers {
public:
    static inline TriggerData data;
    /// An empty id means that the tour has been read, but no node is open yet.
    static void SetTriggerData(const std::string& nodeId);

    static void FireTileLoadingStarted();
    static void FireTileLoadingEnded();
    /// Call this when everything of a node is there.
    static void FireLoadingEnded();
    static inline Event<> onLoadingEnded;
};

} // namespace lumora
