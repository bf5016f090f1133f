#pragma once

#include "engine/base/Event.h"

#include <string>

namespace lumora {

/// The facts of the open node that a skin's conditions test.
struct TriggerData {
    std::string nodeId;
    /// With "|" between them.
    std::string tags;
    int nodescount = 0;
    bool IsTour() const { return nodescount > 1; }
    /// Hotspots of this node that are points. Whoever builds one adds it.
    int numpoinths = 0;
    bool has3dModel = false;
    /// 1: of surfaces, 2: a cloud of splats.
    int modelType = 0;
};

/// Tells a skin, by events, which of those facts may have changed.
class SkinTriggers {
public:
    static inline TriggerData data;
    /// An empty id: the tour has been read, and no node is open.
    static void SetTriggerData(const std::string& nodeId);

    static void FireTileLoadingStarted();
    static void FireTileLoadingEnded();
    /// All of a node is there.
    static void FireLoadingEnded();
    static inline Event<> onLoadingEnded;
};

} // namespace lumora
