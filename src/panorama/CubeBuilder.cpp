#include "panorama/CubeBuilder.h"

#include "engine/base/Log.h"
#include "engine/scene/Object.h"
#include "foundation/RecordValues.h"
#include "foundation/ViewDistances.h"
#include "panorama/QuadHandler.h"
#include "panorama/TagHandler.h"
#include "panorama/TileMemory.h"
#include "tour/state/NodeObjects.h"
#include "tour/state/NodeState.h"
#include "tour/state/TourState.h"

#include <fmt/format.h>

#include <algorithm>
#include <array>
#include <cmath>
#include <vector>

namespace lumora {

namespace {

/// A face of the cube as seen from inside: where it lies, and its rotation. Its x runs with the tiles' columns, its y
/// against their rows.
struct Face {
    glm::vec3 direction;
    glm::vec3 angles;
};
constexpr std::array<Face, 6> faces{{{{0, 0, 1}, {0, 0, 0}},
                                     {{1, 0, 0}, {0, 90, 0}},
                                     {{0, 0, -1}, {0, 180, 0}},
                                     {{-1, 0, 0}, {0, 270, 0}},
                                     {{0, 1, 0}, {-90, 0, 0}},
                                     {{0, -1, 0}, {90, 0, 0}}}};

/// How the pictures of one face are divided, in its own pixels.
struct Grid {
    float width = 0, height = 0, tile = 0, overlap = 0;

    int Columns() const { return int(std::ceil(width / tile)); }
    int Rows() const { return int(std::ceil(height / tile)); }
    glm::vec2 TileSize(int column, int row) const {
        return {std::min(tile, width - tile * column) + 2 * overlap, std::min(tile, height - tile * row) + 2 * overlap};
    }
    /// Its middle from the middle of the face. Neighbours lie over each other by twice the overlap.
    glm::vec2 TileMiddle(int column, int row) const {
        glm::vec2 own = TileSize(column, row) - 2 * overlap;
        return {own.x / 2 + tile * column - width / 2, height / 2 - tile * row - own.y / 2};
    }
};

/// The pictures of one node for one eye.
struct NodeImages {
    const Record& values;
    const TileLevels* levels = nullptr;
    Grid grid;
    /// One picture holds both eyes; the left one has its own set.
    bool leftOfStereo = false;

    NodeImages(const std::string& nodeId, Eye eye) : values(TourState::panoDict[nodeId]) {
        leftOfStereo = eye == Eye::Left && values["stereo"] == "1";
        auto found = TourState::tileLevels.find(nodeId);
        if (found != TourState::tileLevels.end() && !found->second.widths.empty()) {
            levels = &found->second;
            grid = {float(levels->widths[levels->chosen]), float(levels->heights[levels->chosen]),
                    GetDictFloat(values, "input_leveltilesize"), GetDictFloat(values, "input_overlap")};
        } else {
            float size = GetDictFloat(values, "input_tilesize");
            grid = {size, size, size, 4};
        }
    }
    bool Usable() const { return grid.width > 0 && grid.height > 0 && grid.tile > 0; }
    int FaceCount() const { return values["flat"] == "1" ? 1 : 6; }

    std::string Address(int face, int column, int row) const {
        std::string address =
            levels
                ? levels->Address(levels->chosen, {.face = face, .column = column, .row = row, .leftEye = leftOfStereo})
                : values[fmt::format("input_tile{}url", face + (leftOfStereo ? 6 : 0))];
        return address.empty() ? address : TourState::loadingXmlPath + address;
    }
    std::string PreviewAddress() const {
        for (const char* key : {"tilevrurl", "prev0url"})
            if (!values[key].empty()) return TourState::loadingXmlPath + values[key];
        return levels ? std::string() : Address(0, 0, 0);
    }
};

Object& HolderOf(Eye eye) { return eye == Eye::Right ? *NodeObjects::DummyRight : *NodeObjects::DummyLeft; }

int LayerOf(Eye eye) {
    return eye == Eye::Left ? Layer::LeftEye : eye == Eye::Right ? Layer::RightEye : Layer::BothEyes;
}

void BuildFace(const NodeImages& images, Object& holder, int face, int layer) {
    const Grid& grid = images.grid;
    for (int column = 0; column < grid.Columns(); column++)
        for (int row = 0; row < grid.Rows(); row++) {
            int level = images.levels ? images.levels->first + images.levels->chosen : -1;
            Object& tile = Object::Create(fmt::format("F{}|L{}|C{}|R{}", face, level, column, row), holder);
            tile.SetLayer(layer);
            tile.SetLocalPosition(glm::vec3(grid.TileMiddle(column, row), 0));
            tile.SetLocalScale(glm::vec3(grid.TileSize(column, row), 1));
            tile.Add<QuadHandler>(images.Address(face, column, row), images.levels != nullptr);
        }
}

} // namespace

void CubeBuilder::BuildHolders(Object* parent) {
    Object& both = Object::Create("Dummy-MR", parent);
    NodeObjects::DummyBoth = both;
    for (auto* holder : {&NodeObjects::DummyLeft, &NodeObjects::DummyRight}) {
        bool left = holder == &NodeObjects::DummyLeft;
        *holder = Object::Create(left ? "Dummy-MR-Left" : "Dummy-MR-Right", parent);
        Object& panorama = Object::Create("Panorama", **holder);
        panorama.Add<TileMemory>();
        for (size_t i = 0; i < faces.size(); i++)
            Object::Create(fmt::format("Plane-Face-{}", i), panorama).SetLocalRotation(Euler(faces[i].angles));
    }
}

void CubeBuilder::LoadNodeImages(const std::string& nodeId, Eye eye) {
    if (!TourState::panoDict.contains(nodeId)) return;
    NodeImages images(nodeId, eye);
    if (!images.Usable()) {
        Log::Error("[LoadNodeImage] nodeId {} doesn't contain panorama images", nodeId);
        return;
    }
    if (eye != Eye::Right) NodeState::currentPreviewUrl = images.PreviewAddress();

    int count = images.grid.Columns() * images.grid.Rows() * images.FaceCount();
    NodeState::totalImages += count;
    Log::Info("[LoadNodeImages] Loading {} images for node: {} Cube face size: {}", count, nodeId, images.grid.width);

    Object& panorama = *HolderOf(eye).Child("Panorama");
    // A face of the cube is as wide as the viewer is far from it, twice.
    panorama.SetLocalScale(2 * ViewDistances::panoImageDistance / images.grid.width);
    float half = std::max(images.grid.width, images.grid.height) / 2;
    for (int i = 0; i < images.FaceCount(); i++) {
        Object& face = *panorama.Child(fmt::format("Plane-Face-{}", i));
        face.SetLocalPosition(faces[i].direction * half);
        BuildFace(images, face, i, LayerOf(eye));
    }
}

void CubeBuilder::ResetCube() {
    for (auto& holder : {NodeObjects::DummyLeft, NodeObjects::DummyRight})
        if (Object* panorama = holder ? holder->Child("Panorama") : nullptr) {
            panorama->Get<TileMemory>()->Remember();
            for (Object* face : panorama->Children()) face->DestroyChildren();
        }
}

void CubeBuilder::ForgetPictures() {
    for (auto& holder : {NodeObjects::DummyLeft, NodeObjects::DummyRight})
        if (Object* panorama = holder ? holder->Child("Panorama") : nullptr) panorama->Get<TileMemory>()->Forget();
}

bool CubeBuilder::SameInputImage(const std::string& nodeId, const std::string& otherNodeId) {
    auto background = [](const std::string& id) {
        return TagHandler::ParseNodeTags(TourState::NodeValues(id)["userdata_tags"])["backgroundid"];
    };
    std::string name = background(nodeId);
    return !name.empty() && name == background(otherNodeId);
}

} // namespace lumora
