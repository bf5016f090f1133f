#pragma once

#include "engine/graphics/Camera.h"
#include "panorama/CubeLevel.h"

#include <vector>

namespace lumora {

/// Finds the cells of a cube that a camera sees.
class CubeCellsTracer {
public:
    /// `cube` is the object that the level has shaped. Cells near the middle of the view come first.
    static std::vector<CubeCell> Trace(const Camera& camera, const CubeLevel& level, const Object& cube);

private:
    CubeCellsTracer(const Camera& camera, const CubeLevel& level, const Object& cube);
    /// Halves a block of cells until its parts are single cells or out of view: a level may have millions.
    void TraceBlock(CubeCell first, int columns, int rows);
    bool InView(CubeCell first, int columns, int rows) const;

    const CubeLevel& level;
    /// The sides and the near end of the view, in the cube's own frame.
    std::array<glm::vec4, 5> planes;
    std::vector<CubeCell> cellsInFrustum;
};

} // namespace lumora
