#pragma once

#include "engine/graphics/Camera.h"
#include "panorama/CubeLevel.h"

#include <map>
#include <optional>

namespace lumora {

/// Lays sharper tiles over the node's own when the flat view is zoomed in, only where the viewer looks. The level
/// before stays below them, so that the picture does not go soft while they come. Stands on the left eye's holder.
class LoadZoom : public Component {
public:
    void Awake() override;
    void LateUpdate() override;

    /// 1 where a cube of 2048 pixels is as sharp as the camera's picture, more in a narrower view; never less.
    static float ZoomFactor(const Camera& camera);
    /// The coarsest that is sharp enough, else the finest; never coarser than the one that is shown first.
    static int LevelFor(const TileLevels& levels, float zoomFactor);

private:
    /// Those of the node that is shown, when it can be zoomed into now.
    static const TileLevels* NodeLevels();
    void SwitchLevelPano(int level);
    void RunTrace(const Camera& camera);
    void ResetZoom();

    /// None while the node's own tiles are good enough.
    int zoomLevel = -1;
    std::optional<CubeLevel> images;
    Ref<Object> zoomPano, zoomPanoPrevious;
    std::map<CubeCell, Ref<Object>> cellsLoaded;
    double lastTrace = 0;
};

} // namespace lumora
