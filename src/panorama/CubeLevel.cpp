#include "panorama/CubeLevel.h"

#include "foundation/ports/ViewDistances.h"
#include "foundation/values/RecordValues.h"
#include "panorama/QuadHandler.h"
#include "state/tour/TourState.h"

#include <fmt/format.h>

#include <algorithm>
#include <cmath>

namespace lumora {

namespace {

/// The rotation of a face, whose x runs with the columns, y against the rows, and z away from the viewer.
glm::quat FaceRotation(int face) {
    constexpr glm::vec3 angles[] = {{0, 0, 0}, {0, 90, 0}, {0, 180, 0}, {0, 270, 0}, {-90, 0, 0}, {90, 0, 0}};
    return Euler(angles[face]);
}

std::string FaceName(int face) { return fmt::format("Plane-Face-{}", face); }

/// How many pixels beyond its cell a tile is drawn, so that rounding opens no gap. The rest of its overlap only serves
/// for blending: if it were drawn, its outermost pixel would show as a line.
constexpr float hair = 0.25f;
/// The most tiles along an edge of a face.
constexpr float mostTilesInRow = 4096;

} // namespace

CubeLevel::CubeLevel(const std::string& nodeId, Eye eye, std::optional<int> wanted) : eye(eye) {
    const Record& values = TourState::NodeValues(nodeId);
    flat = values["flat"] == "1";
    leftOfStereo = eye == Eye::Left && values["stereo"] == "1";
    auto found = TourState::open.tileLevels.find(nodeId);
    if (found != TourState::open.tileLevels.end() && !found->second.widths.empty()) {
        levels = found->second;
        level = wanted.value_or(levels->chosen);
        size = {levels->widths.at(level), levels->heights.at(level)};
        tileSize = GetDictFloat(values, "input_leveltilesize");
    } else {
        tileSize = GetDictFloat(values, "input_tilesize");
        size = glm::vec2(tileSize);
        for (int face = 0; face < 6; face++)
            faceAddresses[face] = values[fmt::format("input_tile{}url", face + (leftOfStereo ? 6 : 0))];
    }
    overlap = std::max(GetDictFloat(values, "input_overlap", levels ? 0 : 4), 0.0f);
}

bool CubeLevel::Usable() const {
    return tileSize >= 1 && std::min(size.x, size.y) >= 1 && 2 * HalfSize() / tileSize <= mostTilesInRow;
}

int CubeLevel::Columns() const { return int(std::ceil(size.x / tileSize)); }
int CubeLevel::Rows() const { return int(std::ceil(size.y / tileSize)); }

glm::vec2 CubeLevel::CornerOnFace(int column, int row) const {
    return (glm::min(glm::vec2(column, row) * tileSize, size) - size / 2.0f) * glm::vec2(1, -1);
}

glm::vec3 CubeLevel::Corner(CubeCell cell) const {
    return FaceRotation(cell.face) * glm::vec3(CornerOnFace(cell.column, cell.row), HalfSize());
}

Address CubeLevel::Address(CubeCell cell) const {
    std::string address =
        levels ? levels->Address(level, {cell.face, cell.column, cell.row, leftOfStereo}) : faceAddresses[cell.face];
    return TourState::Named(address);
}

void CubeLevel::AddFaces(Object& cube) {
    for (int face = 0; face < 6; face++) Object::Create(FaceName(face), cube).SetLocalRotation(FaceRotation(face));
}

void CubeLevel::Shape(Object& cube) const {
    cube.SetLocalScale(ViewDistances::panoImageDistance / HalfSize());
    for (int face = 0; face < 6; face++)
        cube.Child(FaceName(face))->SetLocalPosition(FaceRotation(face) * glm::vec3(0, 0, HalfSize()));
}

Object& CubeLevel::AddTile(Object& cube, CubeCell cell, TileRole role) const {
    std::string name = fmt::format("{}F{}|L{}|C{}|R{}", role == TileRole::Sharper ? "ZOOM|" : "", cell.face,
                                   levels ? levels->first + level : -1, cell.column, cell.row);
    Object& tile = Object::Create(std::move(name), cube.Child(FaceName(cell.face)));
    tile.SetLayer(eye == Eye::Left ? Layer::LeftEye : eye == Eye::Right ? Layer::RightEye : Layer::BothEyes);

    glm::vec2 first = CornerOnFace(cell.column, cell.row), last = CornerOnFace(cell.column + 1, cell.row + 1);
    glm::vec2 own = glm::abs(last - first), drawn = own + 2 * hair;
    tile.SetLocalPosition(glm::vec3((first + last) / 2.0f, 0));
    tile.SetLocalScale(glm::vec3(drawn, 1));
    tile.Add<QuadHandler>(QuadHandler::Tile{
        .address = Address(cell),
        .shownPart = drawn / (own + 2 * overlap),
        // The pictures of whole faces are often larger than their tour says.
        .largestSide = int(std::clamp(levels ? 2 * (tileSize + 2 * overlap) : 4 * tileSize, 256.f, 8192.f)),
        .multiRes = levels.has_value(),
        .role = role});
    return tile;
}

} // namespace lumora
