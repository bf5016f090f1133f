#pragma once

#include "engine/graphics/Material.h"
#include "engine/graphics/Mesh.h"
#include "engine/text/TextLayout.h"

#include <vector>

namespace lumora {

/// A vertex as `interface.glsl` takes it. The first three fields also serve other shaders.
struct CanvasVertex {
    glm::vec3 position{0};
    /// The place in the texture.
    glm::vec2 place{0};
    /// The colour, multiplied by its opacity like every colour here.
    glm::vec4 colour{1};
    /// For shapes: the point as seen from the middle of the shape, and half the shape's size. For letters: their line,
    /// and how high they and small letters reach above it.
    glm::vec4 shape{0};
    /// The kind, the corner radius, the width of the line or of the soft edge (of letters: in texels), and the clip
    /// around the vertex.
    glm::vec4 style{0, 0, 0, -1};
    /// The border's colour, the shadow's drop, the sine and cosine of half an arc, or what GlyphQuad::fit says.
    glm::vec4 second{0};

    static inline const std::vector<int> attributes{3, 2, 4, 4, 4, 4};
    enum Kind { Box, Letter, Picture, Shadow, Arc };

    /// The vertex's place, drawn back to the shape itself where only a soft edge lies further out.
    glm::vec3 WithoutEdge() const;
};

/// How far a point lies outside a rounded rectangle around the origin; negative inside.
float BoxDistance(glm::vec2 point, glm::vec2 halfSize, float radius);

/// The shadow of letters, as in style sheets: y counts downwards.
struct TextShadow {
    glm::vec2 offset{0};
    float blur = 0;
    Colour colour{0, 0, 0, 1};
    bool operator==(const TextShadow&) const = default;
};

/// Records what a graphic draws, in the units of its rectangle.
class CanvasPainter {
public:
    /// A rounded rectangle with a border inside its edge. Radii: lower left, upper left, upper right, lower right.
    void AddBox(const Rect& place, glm::vec4 radii, const Colour& fill, float border = 0,
                const Colour& borderColour = Colour(0));
    /// The shadow of such a rectangle, moved to the right and down, `spread` larger and soft over `blur`. Nothing is
    /// drawn under the rectangle itself.
    void AddShadow(const Rect& place, glm::vec4 radii, glm::vec2 offset, float blur, float spread,
                   const Colour& colour);
    /// An arc, in degrees clockwise from the top, with round ends. It is a sector when it is as thick as its radius.
    void AddArc(glm::vec2 middle, float radius, float thickness, float start, float sweep, const Colour& colour);
    /// `part` is the part of the texture that shows, from 0 to 1.
    void AddPicture(const Rect& place, const Rect& part, const TexturePtr& texture, glm::vec4 radii, const Colour& tint,
                    const MaterialPtr& material = nullptr);
    /// `origin` is the upper left corner of the text.
    void AddText(const TextLayout& text, glm::vec2 origin, const Colour& tint);
    /// Call this before AddText. The shadow ends about an eighth of the letters' size around them, however large its
    /// blur is.
    void AddTextShadow(const TextLayout& text, glm::vec2 origin, const TextShadow& shadow);
    void AddMesh(const MeshPtr& mesh, const MaterialPtr& material, const Colour& tint);

private:
    friend class CanvasContent;
    /// Triangles that need the same things of the graphics card.
    struct Run {
        size_t firstVertex = 0, vertexCount = 0, firstIndex = 0, indexCount = 0;
        /// The run holds a single shadow and nothing else.
        bool wideShadow = false;
        /// The pages of the glyph atlas that the run needs; -1: none.
        int letters = -1, emoji = -1;
        TexturePtr picture;
        /// A graphic's own material: such a run is drawn by itself.
        MaterialPtr material;
        MeshPtr mesh;
        Colour tint{1};

        /// Adds what the other run needs to this one; false when both need different things in the same place.
        bool Join(const Run& other);
    };
    void Clear();
    void Begin(Run run);
    void AddQuad(const CanvasVertex& pattern, const Rect& place, const Rect& texture = {});
    void AddShape(CanvasVertex pattern, const Rect& shape, float margin, const Rect& texture = {});
    void AddLetters(const TextLayout& text, glm::vec2 origin, const Colour& tint, const TextShadow* shadow);

    void AddPart(const CanvasVertex& pattern, glm::vec2 from, glm::vec2 to, glm::vec2 middle);
    void AddQuarters(CanvasVertex pattern, const Rect& place, glm::vec4 radii);
    void SeeFrom(glm::vec2 middle);

    std::vector<CanvasVertex> vertices;
    std::vector<uint32_t> indices;
    std::vector<Run> runs;
};

} // namespace lumora
