#pragma once

#include "engine/graphics/Material.h"
#include "engine/graphics/Mesh.h"
#include "engine/scene/Object.h"

#include <span>

namespace lumora {

class Camera;

/// What is drawn over what: first by sorting layer, then by order.
enum class SortingLayer { Default, Hotspots, Skin, GUI };

/// A mesh with its material, for one camera and one frame.
struct DrawItem {
    const Mesh* mesh = nullptr;
    const Material* material = nullptr;
    glm::mat4 model{1};
    SortingLayer sortingLayer = SortingLayer::Default;
    int order = 0;
    /// Breaks ties: lower numbers are drawn first. Things in the world leave it at 0 and are sorted by distance.
    int sequence = 0;
    /// The point in the world that tells the distance. Items in one plane share a point, so that they count as equally
    /// far. None: the middle of the mesh.
    std::optional<glm::vec3> middle;
    /// A part of the mesh; none: all.
    int firstIndex = 0, indexCount = -1;
    /// Draws only inside this part of the target, in pixels from the lower left.
    const Rect* clip = nullptr;
    /// The item may be drawn in one call with its neighbours: its shader needs `model` only for the places of vertices,
    /// and no value that the material doesn't name.
    bool joins = false;
};
using DrawList = std::vector<DrawItem>;

/// Something that cameras see. Collect is called for each camera whose mask has the object's layer.
class Drawable : public Component {
public:
    void OnEnable() override;
    void OnDisable() override;
    virtual void Collect(const Camera& camera, DrawList& list) = 0;
    /// Collects the draw items of all drawables that the camera sees.
    static void CollectAll(const Camera& camera, DrawList& list);
    /// The layer that decides which cameras see this: the object's own, unless a class overrides it.
    virtual int DrawLayer() const { return GetObject().Layer(); }

    SortingLayer sortingLayer = SortingLayer::Default;
    int order = 0;
};

class MeshRenderer : public Drawable {
public:
    void Collect(const Camera& camera, DrawList& list) override;
    MeshPtr mesh;
    MaterialPtr material;
};

/// A ribbon through points, always facing the camera.
class LineRenderer : public Drawable {
public:
    LineRenderer();
    void Collect(const Camera& camera, DrawList& list) override;
    void SetPoints(std::vector<glm::vec3> newPoints);
    const std::vector<glm::vec3>& Points() const { return points; }

    /// `inWorld`: the points are places in the world; otherwise they are in the object's own frame.
    bool inWorld = false, closed = false;
    /// `width` is in metres; `widening` is added for each metre from the eye.
    float width = 0.01f, widening = 0;
    Colour startColour{1}, endColour{1};

private:
    Mesh::Data Ribbon() const;
    std::vector<glm::vec3> points;
    std::unique_ptr<Mesh> mesh;
    bool meshClosed = false;
    Material material{"line"};
};

} // namespace lumora
