#pragma once

#include "panorama/CubeLevel.h"

#include <string>
#include <vector>

namespace lumora {

class QuadHandler;

/// The inside of a cube around the viewer, made of a node's tiles.
class CubeBuilder {
public:
    /// Makes the places where the things of a node hang, once, and tells them to `NodeObjects`.
    static void BuildHolders(Object* parent = nullptr);

    /// Places the tiles of a node for one eye or both, and adds their number to `NodeState::totalImages`. Each fetches
    /// its own picture and then counts itself there. A node without pictures has none.
    static void LoadNodeImages(const std::string& nodeId, Eye eye);
    /// Where tiles of a face have failed, the next coarser resolution comes below them, if there is one. They may still
    /// come later.
    static void FillGaps(const std::string& nodeId, Eye eye);
    /// Those of both eyes.
    static std::vector<QuadHandler*> Tiles();
    /// Takes all tiles away. Their pictures go to the TileMemory.
    static void ResetCube();

    /// Whether the authors of two nodes say that they show the same pictures: they have the same tag "backgroundid".
    static bool SameInputImage(const std::string& nodeId, const std::string& otherNodeId);
};

} // namespace lumora
