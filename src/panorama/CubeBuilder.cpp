#include "panorama/CubeBuilder.h"

#include "engine/base/Log.h"
#include "foundation/ports/EventManager.h"
#include "panorama/LoadZoom.h"
#include "panorama/QuadHandler.h"
#include "panorama/TagHandler.h"
#include "panorama/TileMemory.h"
#include "state/skin/SkinVariables.h"
#include "state/tour/NodeObjects.h"
#include "state/tour/NodeState.h"
#include "state/tour/TourState.h"

namespace lumora {

namespace {

/// The most tiles for one eye. A file that asks for more is damaged, and would fill the memory.
constexpr int mostTiles = 10000;

std::vector<Object*> Cubes() {
    std::vector<Object*> cubes;
    for (auto& holder : {NodeObjects::DummyLeft, NodeObjects::DummyRight})
        if (holder) cubes.push_back(holder->Child("Panorama"));
    return cubes;
}

Address PreviewAddress(const std::string& nodeId, const CubeLevel& level) {
    const Record& values = TourState::NodeValues(nodeId);
    for (const char* key : {"tilevrurl", "prev0url"})
        if (!values[key].empty()) return TourState::Named(values[key]);
    return TourState::open.tileLevels.contains(nodeId) ? Address() : level.Address({});
}

/// Puts a coarser level below those faces of a cube that lack tiles.
void PutBelow(Object& cube, const CubeLevel& level, const CubeLevel& coarser) {
    // The coarser cube is measured in the pixels of its own level, so it is scaled to this one.
    float scale = level.Corner({}).z / coarser.Corner({}).z;
    for (int face = 0; face < level.FaceCount(); face++) {
        auto tiles = cube.Children()[size_t(face)]->GetAllBelow<QuadHandler>();
        if (std::ranges::all_of(tiles, [](auto* tile) { return tile->Picture() != nullptr; })) continue;
        for (int column = 0; column < coarser.Columns(); column++)
            for (int row = 0; row < coarser.Rows(); row++) {
                Object& tile = coarser.AddTile(cube, {face, column, row}, TileRole::Coarser);
                tile.SetLocalPosition(tile.LocalPosition() * scale);
                tile.SetLocalScale(tile.LocalScale() * glm::vec3(scale, scale, 1));
            }
    }
}

} // namespace

void CubeBuilder::BuildHolders(Object* parent) {
    NodeObjects::DummyBoth = Object::Create("Dummy-MR", parent);
    NodeObjects::DummyLeft = Object::Create("Dummy-MR-Left", parent);
    NodeObjects::DummyRight = Object::Create("Dummy-MR-Right", parent);
    for (auto& holder : {NodeObjects::DummyLeft, NodeObjects::DummyRight})
        CubeLevel::AddFaces(Object::Create("Panorama", *holder));
    NodeObjects::DummyBoth->Add<TileMemory>();
    NodeObjects::DummyLeft->Add<LoadZoom>();
    EventManager::onGrayscaleChanged.Add(*NodeObjects::DummyBoth, [](bool on) { QuadHandler::grayscale = on; });
}

void CubeBuilder::LoadNodeImages(const std::string& nodeId, Eye eye) {
    CubeLevel level(nodeId, eye);
    if (eye != Eye::Right) NodeState::SetPreview(PreviewAddress(nodeId, level).Text());
    int count = level.Usable() ? level.Columns() * level.Rows() * level.FaceCount() : 0;
    if (count == 0 || count > mostTiles) {
        Log::Error("[LoadNodeImage] nodeId {} doesn't contain panorama images", nodeId);
        return;
    }
    NodeState::ExpectTiles(count);
    Log::Info("[LoadNodeImages] Loading {} images for node: {}", count, nodeId);

    Object& cube = *(eye == Eye::Right ? Cubes().back() : Cubes().front());
    level.Shape(cube);
    for (int face = 0; face < level.FaceCount(); face++)
        for (int column = 0; column < level.Columns(); column++)
            for (int row = 0; row < level.Rows(); row++) level.AddTile(cube, {face, column, row});
}

void CubeBuilder::FillGaps(const std::string& nodeId, Eye eye) {
    auto found = TourState::open.tileLevels.find(nodeId);
    if (found == TourState::open.tileLevels.end() || found->second.widths.empty()) return;
    const TileLevels& levels = found->second;
    Object& cube = *(eye == Eye::Right ? Cubes().back() : Cubes().front());
    CubeLevel shown(nodeId, eye);
    // What is made first is drawn first, so the coarsest begins.
    int place = levels.ascending ? 0 : int(levels.widths.size()) - 1, finer = levels.ascending ? 1 : -1;
    for (int count = 0; place != levels.chosen; place += finer) {
        CubeLevel coarser(nodeId, eye, place);
        if (!coarser.Usable() || coarser.Columns() * coarser.Rows() > shown.Columns() * shown.Rows()) continue;
        count += coarser.Columns() * coarser.Rows() * coarser.FaceCount();
        if (count > mostTiles) return;
        PutBelow(cube, shown, coarser);
    }
}

std::vector<QuadHandler*> CubeBuilder::Tiles() {
    std::vector<QuadHandler*> tiles;
    for (Object* cube : Cubes()) std::ranges::copy(cube->GetAllBelow<QuadHandler>(true), std::back_inserter(tiles));
    return tiles;
}

void CubeBuilder::ResetCube() {
    if (auto* memory = TileMemory::Instance()) memory->Remember(Tiles());
    for (Object* cube : Cubes())
        for (Object* face : cube->Children()) face->DestroyChildren();
    QuadHandler::grayscale = false;
    constexpr std::string_view isGrey = "lumo_pano_grayscale";
    if (SkinVariables::GetBool(isGrey)) SkinVariables::SetVariableValue(isGrey, VariableOperation::Set, "false", true);
}

bool CubeBuilder::SameInputImage(const std::string& nodeId, const std::string& otherNodeId) {
    auto background = [](const std::string& id) {
        return TagHandler::ParseNodeTags(TourState::NodeValues(id)["userdata_tags"])["backgroundid"];
    };
    std::string name = background(nodeId);
    return !name.empty() && name == background(otherNodeId);
}

} // namespace lumora
