#pragma once

#include <string>
#include <vector>

namespace lumora {

/// The pictures and films that stand in a node, and the film that takes the place of its cube.
class NodeExtras {
public:
    /// `nodes` is a node set: one node, or the left eye's and the right eye's.
    static void CreateImages(const std::vector<std::string>& nodes);
    static void CreateVideos(const std::vector<std::string>& nodes);
    static void CreatePanoVideos(const std::vector<std::string>& nodes);
};

} // namespace lumora
