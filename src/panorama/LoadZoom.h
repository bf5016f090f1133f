#pragma once

#include "engine/graphics/Camera.h"
#include "panorama/CubeLevel.h"

#include <map>
#include <optional>

namespace lumora {

/// Lays sharper tiles over the node's own when the flat view shows more than those hold, only where the viewer looks.
/// The level before stays below them, so that the picture does not become blurred while they load. Stands on the left
/// eye's holder.
class LoadZoom : public Component {
public:
    void Awake() override;
    void LateUpdate() override;

    /// How sharp a cube must be: 1 when it needs 2048 pixels for the camera's picture, more in a narrower view or a
    /// larger window.
    static float ZoomFactor(const Camera& camera);
    /// The coarsest level that is sharp enough, else the finest; never coarser than the level that is shown first.
    static int LevelFor(const TileLevels& levels, float zoomFactor);

private:
    /// The levels of the present node; null when it can't be zoomed into now.
    static const TileLevels* NodeLevels();
    void SwitchLevelPano(int level);
    void RunTrace(const Camera& camera);
    void ResetZoom();

    /// The level that is shown over the node's own tiles; -1 while those are sharp enough.
    int zoomLevel = -1;
    std::optional<CubeLevel> images;
    Ref<Object> zoomPano, zoomPanoPrevious;
    std::map<CubeCell, Ref<Object>> cellsLoaded;
    double lastTrace = 0;
};

} // namespace lumora
