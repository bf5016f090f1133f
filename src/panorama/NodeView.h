#pragma once

#include <string>

namespace lumora {

/// Where the viewer looks when a node opens. Main thread only.
class NodeView {
public:
    /// Notes the direction from which the viewer leaves the old node: "$fwd" and "$bwd" start from it.
    static void Remember();
    /// Turns the viewer to `target`, as LoadTourData::OpenPanorama takes it, or to where the node begins. On a flat
    /// screen tilt and field of view are the author's too; a head keeps its own.
    static void Open(const std::string& nodeId, const std::string& target);
    /// Puts a picture that was taken with a tilted camera upright.
    static void Level(const std::string& nodeId);
};

} // namespace lumora
