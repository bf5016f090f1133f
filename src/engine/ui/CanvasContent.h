#pragma once

#include "engine/graphics/Drawable.h"
#include "engine/pointers/Pointer.h"
#include "engine/ui/CanvasPainter.h"

#include <optional>
#include <vector>

namespace lumora {

class Canvas;
class CanvasGroup;
class Clip;
class Graphic;
class Rectangle;

/// Everything that one canvas draws, in the order of drawing. The list is made again when objects come, go or change
/// places, the mesh when something looks different; else a frame only compares.
class CanvasContent {
public:
    explicit CanvasContent(const Canvas& canvas) : canvas(canvas) {}

    /// Objects have come, gone or changed places.
    void Changed() { listed = false; }
    /// Adds the draw items. All of them share the order and place of `pattern`; without a camera they lie on the
    /// screen.
    void Collect(const DrawItem& pattern, const Camera* camera, DrawList& list);
    /// Adds what a ray meets.
    void Cast(const Ray& ray, const PointerHit& pattern, std::vector<PointerHit>& hits);

private:
    /// An object on the canvas, and how it was when the mesh was made.
    struct Node {
        Ref<Object> object;
        int parent = -1;
        Ref<Rectangle> rectangle;
        Ref<CanvasGroup> group;
        Ref<Clip> clip;

        glm::vec3 position{0}, scale{1};
        glm::quat rotation{1, 0, 0, 0};
        Rect local;
        float groupAlpha = 1, clipRadius = 0;

        // What comes of it and of all above.
        glm::mat4 toCanvas{1}, fromCanvas{1};
        float alpha = 1;
        /// The innermost clips around it and around what is below it; -1: none.
        int clipAround = -1, clipBelow = -1;
    };
    struct Drawn {
        Ref<Graphic> graphic;
        int node = 0, clip = -1;
    };
    /// A rounded rectangle that hides what is outside: two rows that lead into its own frame, each with half its size.
    struct ClipArea {
        glm::vec4 right{0}, up{0};
        float radius = 0;
        int around = -1;
        /// Hides what is inside instead.
        bool outside = false;
        Rect bounds;
    };
    /// What is drawn at once.
    struct Batch {
        CanvasPainter::Run run;
        int node = 0, clip = -1; ///< only for those with an own look
        std::vector<int> clips;
        Material material{"interface"};
        Rect scissor;
    };

    const Object& Frame() const;
    void Refresh();
    bool SameAbove() const;
    void MakeList();
    void List(Object& object, int parent);
    bool NodeChanged(Node& node) const;
    bool PaintAnew(const Drawn& drawn) const;
    void PlaceNodes();
    void AddClip(Node& node);
    void MakeMesh();
    void AddRun(const CanvasPainter& painter, const CanvasPainter::Run& run, const Drawn& drawn, Mesh::Data& data);
    static int ClipIn(Batch& batch, int clip, const std::vector<ClipArea>& clips);
    std::vector<glm::vec4> ClipRows(const Batch& batch) const;
    Rect Scissor(int clip, const Camera* camera) const;
    bool InClips(int clip, glm::vec2 point) const;

    const Canvas& canvas;
    bool listed = false;
    /// Pixels to a unit; 0: not on the screen.
    float screenScale = 0;
    /// Nodes above the canvas itself, when it stands below another one.
    int above = 0;
    std::vector<Node> nodes;
    std::vector<Drawn> graphics;
    std::vector<ClipArea> clips;
    std::vector<Batch> batches;
    Mesh mesh{Mesh::Data{}};
};

} // namespace lumora
