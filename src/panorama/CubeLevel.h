#pragma once

#include "engine/scene/Object.h"
#include "state/tour/TileLevels.h"

#include <array>
#include <optional>
#include <string>

namespace lumora {

enum class Eye { Both, Left, Right };

/// How a tile stands to the node's own ones, which alone are counted: a sharper one lies over them and is tried only
/// once, a coarser one shows through where they are missing.
enum class TileRole { Own, Sharper, Coarser };

/// Faces 0 to 5 are front, right, back, left, up and down; columns count from the left and rows from the top, as seen
/// from inside.
struct CubeCell {
    int face = 0, column = 0, row = 0;
    auto operator<=>(const CubeCell&) const = default;
};

/// A node's pictures for one eye in one resolution: how they are divided into tiles, where each is fetched, and where
/// it stands. A cube of it is measured in its own pixels.
class CubeLevel {
public:
    /// `level` is a place in the node's `TileLevels`; none: the one that is shown first.
    CubeLevel(const std::string& nodeId, Eye eye, std::optional<int> level = {});

    /// False for a node without pictures, and for sizes that make no sense.
    bool Usable() const;
    /// A flat picture has the front alone.
    int FaceCount() const { return flat ? 1 : 6; }
    int Columns() const;
    int Rows() const;
    /// The upper left corner of a cell; one beyond the last column or row gives the face's edge.
    glm::vec3 Corner(CubeCell cell) const;
    /// Empty where the tour names none.
    std::string Address(CubeCell cell) const;

    /// Gives an empty object its six faces.
    static void AddFaces(Object& cube);
    /// Scales it so that it stands at the panorama's distance.
    void Shape(Object& cube) const;
    /// The tile fetches its picture by itself.
    Object& AddTile(Object& cube, CubeCell cell, TileRole role = TileRole::Own) const;

private:
    /// On its face, from the middle.
    glm::vec2 CornerOnFace(int column, int row) const;
    float HalfSize() const { return std::max(size.x, size.y) / 2; }

    Eye eye;
    bool flat = false;
    /// One node holds both eyes, and the left one has addresses of its own.
    bool leftOfStereo = false;
    glm::vec2 size{0};
    /// A tile's picture reaches beyond its cell by the overlap, on every side.
    float tileSize = 0, overlap = 0;
    /// Either several resolutions, or one picture for each face.
    std::optional<TileLevels> levels;
    int level = 0;
    std::array<std::string, 6> faceAddresses;
};

} // namespace lumora
