#pragma once

#include <string>
#include <vector>

namespace lumora {

/// A tile of a cube: faces 0 to 5 are front, right, back, left, up and down; columns and rows count from 0.
struct TilePlace {
    int face = 0, column = 0, row = 0;
    /// Used for nodes whose pictures contain both eyes.
    bool leftEye = false;
};

/// The resolutions of one node's tiles, in the order in which their addresses count them.
struct TileLevels {
    std::vector<int> widths, heights;
    /// The zoom at which a level is as sharp as the screen.
    std::vector<float> widthFactors;
    /// The level to show first, as an index into these lists.
    int chosen = 0;
    /// The number of the first level in addresses and in the node's keys, such as "input_level1width".
    int first = 0;
    bool ascending = true;
    /// Addresses with tokens for the fields of `TilePlace`: one address for each level, or one for all.
    std::vector<std::string> patterns;

    /// Finds the level that suits the viewer, and computes the zoom factors of all.
    void Choose();
    /// The tile's path below the tour's folder. `level` is an index into the lists.
    std::string Address(int level, const TilePlace& tile) const;
};

} // namespace lumora
