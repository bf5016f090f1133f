#include "panorama/LoadZoom.h"

#include "engine/base/Clock.h"
#include "foundation/ports/EventManager.h"
#include "foundation/ports/StateManager.h"
#include "panorama/CubeCellsTracer.h"
#include "panorama/QuadHandler.h"
#include "state/tour/NodeState.h"
#include "state/tour/TourState.h"
#include "xr/devices/XRManager.h"

#include <algorithm>
#include <cmath>

namespace lumora {

namespace {

constexpr double zoomTraceInterval = 0.1;
/// A level that suits the screen needs far fewer cells, unless its tiles are absurdly small.
constexpr size_t mostCells = 400;
/// Drawn below everything else that is blended.
constexpr int previousOrder = -20000, currentOrder = previousOrder + 1;

} // namespace

void LoadZoom::Awake() {
    EventManager::onResetPanorama.Add(*this, [this] { ResetZoom(); });
}

void LoadZoom::LateUpdate() {
    if (Time::UnscaledNow() - lastTrace < zoomTraceInterval) return;
    lastTrace = Time::UnscaledNow();
    const TileLevels* levels = NodeLevels();
    Camera* camera = Camera::Main();
    if (!levels || !camera) return ResetZoom();
    int level = LevelFor(*levels, ZoomFactor(*camera));
    if (level == levels->chosen) return ResetZoom();
    if (level != zoomLevel) SwitchLevelPano(level);
    RunTrace(*camera);
}

const TileLevels* LoadZoom::NodeLevels() {
    bool shown = NodeState::texturesLoaded && !NodeState::nodesLoading && !StateManager::IsMenu();
    if (!shown || XRManager::vrActive || TourState::open.stereoPairs || NodeState::panoramaVideo) return nullptr;
    auto found = TourState::open.tileLevels.find(NodeState::currentNodeId);
    return found == TourState::open.tileLevels.end() || found->second.widths.empty() ? nullptr : &found->second;
}

float LoadZoom::ZoomFactor(const Camera& camera) {
    // The factors of the levels are made for a picture that is 2048 pixels high.
    float halfView = std::tan(glm::radians(camera.fieldOfView) / 2) * 2048 / camera.PixelSize().y;
    return 45 / glm::degrees(std::atan(halfView));
}

int LoadZoom::LevelFor(const TileLevels& levels, float zoomFactor) {
    int level = levels.chosen, finer = levels.ascending ? 1 : -1;
    auto exists = [&](int place) { return place >= 0 && place < int(levels.widthFactors.size()); };
    while (exists(level + finer) && levels.widthFactors[level] < zoomFactor) level += finer;
    return level;
}

void LoadZoom::SwitchLevelPano(int level) {
    if (zoomPanoPrevious) zoomPanoPrevious->Destroy();
    zoomPanoPrevious = zoomPano;
    if (zoomPanoPrevious) {
        zoomPanoPrevious->SetName(fmt::format("PreviousLevel-{}", zoomLevel));
        for (auto* tile : zoomPanoPrevious->GetAllBelow<QuadHandler>()) tile->order = previousOrder;
    }
    cellsLoaded.clear();

    zoomLevel = level;
    // A flat screen shows the left eye's pictures.
    images.emplace(NodeState::currentNodeId, Eye::Left, level);
    zoomPano = Object::Create(fmt::format("ZoomLevel-{}", level), GetObject());
    zoomPano->SetLocalRotation(GetObject().Child("Panorama")->LocalRotation());
    CubeLevel::AddFaces(*zoomPano);
    images->Shape(*zoomPano);
}

void LoadZoom::RunTrace(const Camera& camera) {
    std::vector<CubeCell> inView = CubeCellsTracer::Trace(camera, *images, *zoomPano);
    inView.resize(std::min(inView.size(), mostCells));
    auto before = std::exchange(cellsLoaded, {});
    for (CubeCell cell : inView) {
        if (auto kept = before.extract(cell)) {
            cellsLoaded.insert(std::move(kept));
            continue;
        }
        Object& tile = images->AddTile(*zoomPano, cell, TileRole::Sharper);
        tile.Get<QuadHandler>()->order = currentOrder;
        cellsLoaded.emplace(cell, tile);
    }
    for (auto& [cell, tile] : before) tile->Destroy();
}

void LoadZoom::ResetZoom() {
    zoomLevel = -1;
    cellsLoaded.clear();
    for (auto& cube : {zoomPano, zoomPanoPrevious})
        if (cube) cube->Destroy();
}

} // namespace lumora
