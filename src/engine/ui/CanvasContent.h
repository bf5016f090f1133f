#pragma once

#include "engine/graphics/Drawable.h"
#include "engine/pointers/Pointer.h"
#include "engine/ui/CanvasPainter.h"
#include "engine/ui/ClipAreas.h"

#include <optional>
#include <vector>

namespace lumora {

class Canvas;
class CanvasGroup;
class Clip;
class Graphic;
class Rectangle;

/// Everything that a single canvas draws, in the order of drawing. The list is made again when objects come, go or
/// change places, and the mesh when something looks different; in other frames the canvas only compares.
class CanvasContent {
public:
    explicit CanvasContent(const Canvas& canvas) : canvas(canvas) {}

    /// The canvases above this one.
    struct CanvasesAbove {
        /// Null when there is none.
        Canvas* outermost = nullptr;
        int count = 0;
        /// The number of all objects above this canvas.
        int depth = 0;
    };
    /// Looks them up again only when something in the world has come below another object.
    const CanvasesAbove& Above();

    /// Call this when objects have come, gone or changed places.
    void Changed() { listed = false; }
    /// Adds the draw items of the canvas. All of them share the order and place of `pattern`; without a camera they lie
    /// on the screen.
    void Collect(const DrawItem& pattern, const Camera* camera, DrawList& list);
    /// Adds the objects that a ray meets.
    void Cast(const Ray& ray, const PointerHit& pattern, std::vector<PointerHit>& hits);

private:
    /// An object on the canvas, and its state when the mesh was made.
    struct Node {
        Ref<Object> object;
        int parent = -1;
        Ref<Rectangle> rectangle;
        Ref<CanvasGroup> group;
        Ref<Clip> clip;

        glm::vec3 position{0}, scale{1};
        glm::quat rotation{1, 0, 0, 0};
        Rect local;
        float groupAlpha = 1, clipRadius = 0, clipBeyond = 0;

        // The matrices of the object and all above it together.
        glm::mat4 toCanvas{1}, fromCanvas{1};
        float alpha = 1;
        /// The innermost clips around the object and around its children; -1: none.
        int clipAround = -1, clipBelow = -1;
    };
    struct Drawn {
        Ref<Graphic> graphic;
        /// `clip` is the innermost clip around the graphic, `cutBy` the one that its look needs; -1: none.
        int node = 0, clip = -1, cutBy = -1;
    };
    /// Things that are drawn in one call.
    struct Batch {
        CanvasPainter::Run run;
        int node = 0, clip = -1; ///< only for graphics with a material of their own
        std::vector<int> clips;  ///< the clips that the shader has to know
        Material material{"interface"};
        Rect scissor;
    };

    const Object& Frame() const;
    struct Ball {
        glm::vec3 middle;
        float radius;
    };
    std::optional<Ball> Surroundings() const;
    bool MayMeet(const Ray& ray) const;
    bool MaySee(const Camera& camera);
    void Refresh();
    bool SameAbove() const;
    void MakeList();
    void List(Object& object, int parent);
    bool NodeChanged(Node& node) const;
    bool PaintAnew(const Drawn& drawn) const;
    void PlaceNodes();
    static std::string_view ShaderFor(const CanvasPainter::Run& run, bool clipped);
    bool StaysApart(const CanvasPainter::Run& run) const;
    void MakeMesh();
    bool FitClip(Drawn& drawn) const;
    void AddRun(const CanvasPainter& painter, const CanvasPainter::Run& run, const Drawn& drawn, Mesh::Data& data);
    void SimplifyMiddle(const Colour& fill, const Drawn& drawn, Mesh::Data& data);
    static int ClipIn(Batch& batch, int clip, const ClipAreas& clips);

    const Canvas& canvas;
    CanvasesAbove canvasesAbove;
    uint64_t ancestry = 0;
    bool listed = false;
    /// Pixels to a unit; 0: the canvas is not on the screen.
    float screenScale = 0;
    /// The number of nodes above the canvas itself, when it stands below another canvas.
    int above = 0;
    std::vector<Node> nodes;
    /// A ball around all rectangles of the nodes, in the frame of the outermost canvas.
    glm::vec3 middle{0};
    float reach = 0;
    /// How often the canvas was left out. Each one begins at another number, so that they take turns in being looked
    /// at.
    unsigned leftOut = ++made;
    static inline unsigned made = 0;
    std::vector<Drawn> graphics;
    /// First the clips of the nodes, then the opposites that graphics need.
    ClipAreas clips;
    size_t nodeClips = 0;
    std::vector<Batch> batches;
    Mesh mesh{Mesh::Data{}};
};

} // namespace lumora
