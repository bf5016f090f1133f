#pragma once

#include "engine/net/Address.h"
#include "engine/scene/Object.h"
#include "state/tour/TileLevels.h"

#include <array>
#include <optional>
#include <string>

namespace lumora {

enum class Eye { Both, Left, Right };

/// How a tile relates to the node's own tiles, which alone are counted: a sharper tile lies over them and is tried only
/// once, a coarser one shows through where they are missing.
enum class TileRole { Own, Sharper, Coarser };

/// Faces 0 to 5 are front, right, back, left, up and down; columns count from the left and rows from the top, as seen
/// from inside.
struct CubeCell {
    int face = 0, column = 0, row = 0;
    auto operator<=>(const CubeCell&) const = default;
};

/// A node's pictures for one eye in one resolution: how they are divided into tiles, where these are fetched, and where
/// they stand. The cube is measured in the pixels of this resolution.
class CubeLevel {
public:
    /// `level` is an index into the node's `TileLevels`; none: the level that is shown first.
    CubeLevel(const std::string& nodeId, Eye eye, std::optional<int> level = {});

    /// False for a node without pictures, and for impossible sizes.
    bool Usable() const;
    /// A flat picture has only the front face.
    int FaceCount() const { return flat ? 1 : 6; }
    int Columns() const;
    int Rows() const;
    /// The upper left corner of a cell. For a cell beyond the last column or row, this is the face's edge.
    glm::vec3 Corner(CubeCell cell) const;
    /// Empty when the tour names no address.
    lumora::Address Address(CubeCell cell) const;

    /// Adds six faces to an empty object.
    static void AddFaces(Object& cube);
    /// Scales the cube so that it stands at the panorama's distance.
    void Shape(Object& cube) const;
    /// Adds a tile, which fetches its picture by itself.
    Object& AddTile(Object& cube, CubeCell cell, TileRole role = TileRole::Own) const;

private:
    /// The corner of a cell on its face, seen from the middle of the face.
    glm::vec2 CornerOnFace(int column, int row) const;
    float HalfSize() const { return std::max(size.x, size.y) / 2; }

    Eye eye;
    bool flat = false;
    /// A single node holds the pictures for both eyes, and the left eye has addresses of its own.
    bool leftOfStereo = false;
    glm::vec2 size{0};
    /// A tile's picture reaches beyond its cell by the overlap, on every side.
    float tileSize = 0, overlap = 0;
    /// The resolutions; none when there is one picture for each face.
    std::optional<TileLevels> levels;
    int level = 0;
    std::array<std::string, 6> faceAddresses;
};

} // namespace lumora
