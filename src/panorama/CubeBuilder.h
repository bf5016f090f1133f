#pragma once

#include "panorama/CubeLevel.h"

#include <string>
#include <vector>

namespace lumora {

class QuadHandler;

/// The inside of a cube around the viewer, made of a node's tiles.
class CubeBuilder {
public:
    /// Makes the objects below which the things of a node hang, once, and stores them in `NodeObjects`.
    static void BuildHolders(Object* parent = nullptr);

    /// Places the tiles of a node for one eye or both, and adds their number to `NodeState::totalImages`. A tile
    /// fetches its own picture and then counts itself there. A node without pictures has no tiles.
    static void LoadNodeImages(const std::string& nodeId, Eye eye);
    /// Puts the coarser resolutions, if there are any, below faces with missing tiles. The missing ones may still come
    /// later.
    static void FillGaps(const std::string& nodeId, Eye eye);
    /// The tiles of both eyes.
    static std::vector<QuadHandler*> Tiles();
    /// Takes all tiles away, and hands their pictures to the TileMemory.
    static void ResetCube();

    /// Whether the authors of two nodes say that they show the same pictures, by the same tag "backgroundid".
    static bool SameInputImage(const std::string& nodeId, const std::string& otherNodeId);
};

} // namespace lumora
