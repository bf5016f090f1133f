#pragma once

#include <string>

namespace lumora {

/// The viewer's direction when a node opens. Main thread only.
class NodeView {
public:
    /// Stores the direction in which the viewer leaves the old node: "$fwd" and "$bwd" start from it.
    static void Remember();
    /// Turns the viewer to `target`, in the form that LoadTourData::OpenPanorama takes, or to the node's own start. On
    /// a flat screen, tilt and field of view are set too; in a headset the head decides.
    static void Open(const std::string& nodeId, const std::string& target);
    /// Levels a picture that was taken with a tilted camera.
    static void Level(const std::string& nodeId);
};

} // namespace lumora
