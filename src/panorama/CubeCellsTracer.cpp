#include "panorama/CubeCellsTracer.h"

#include <algorithm>

namespace lumora {

/// A level that suits the view has some hundreds of cells in it. The millions of a damaged tour would hold up every
/// frame.
static constexpr size_t mostCellsInView = 20'000;

CubeCellsTracer::CubeCellsTracer(const Camera& camera, const CubeLevel& level, const Object& cube) : level(level) {
    auto frustum = camera.FrustumPlanes();
    for (size_t i = 0; i < planes.size(); i++) planes[i] = frustum[i] * cube.WorldMatrix();
}

std::vector<CubeCell> CubeCellsTracer::Trace(const Camera& camera, const CubeLevel& level, const Object& cube) {
    if (!level.Usable()) return {};
    CubeCellsTracer tracer(camera, level, cube);
    for (int face = 0; face < level.FaceCount(); face++) tracer.TraceBlock({face, 0, 0}, level.Columns(), level.Rows());

    glm::vec3 forward = glm::conjugate(cube.Rotation()) * camera.GetObject().Forward();
    std::ranges::sort(tracer.cellsInFrustum, std::greater(), [&](CubeCell cell) {
        glm::vec3 middle = level.Corner(cell) + level.Corner({cell.face, cell.column + 1, cell.row + 1});
        return glm::dot(Normalised(middle), forward);
    });
    return std::move(tracer.cellsInFrustum);
}

void CubeCellsTracer::TraceBlock(CubeCell first, int columns, int rows) {
    if (cellsInFrustum.size() >= mostCellsInView || !InView(first, columns, rows)) return;
    if (columns == 1 && rows == 1) {
        cellsInFrustum.push_back(first);
    } else if (columns >= rows) {
        TraceBlock(first, columns / 2, rows);
        TraceBlock({first.face, first.column + columns / 2, first.row}, columns - columns / 2, rows);
    } else {
        TraceBlock(first, columns, rows / 2);
        TraceBlock({first.face, first.column, first.row + rows / 2}, columns, rows - rows / 2);
    }
}

/// False only when all corners lie beyond one of the planes.
bool CubeCellsTracer::InView(CubeCell first, int columns, int rows) const {
    auto corner = [&](int right, int down) {
        return glm::vec4(level.Corner({first.face, first.column + right, first.row + down}), 1);
    };
    std::array corners{corner(0, 0), corner(columns, 0), corner(0, rows), corner(columns, rows)};
    return std::ranges::all_of(planes, [&](glm::vec4 plane) {
        return std::ranges::any_of(corners, [&](glm::vec4 point) { return glm::dot(plane, point) > 0; });
    });
}

} // namespace lumora
