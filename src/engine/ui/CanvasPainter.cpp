#include "engine/ui/CanvasPainter.h"

#include "engine/text/GlyphAtlas.h"

namespace lumora {

namespace {

/// Soft edges reach a little further than the shape. That is one pixel on a screen; shapes in metres are smaller.
float EdgeOf(const Rect& shape) { return std::min({1.0f, shape.size.x / 2, shape.size.y / 2}); }

Colour Multiplied(const Colour& colour) { return {glm::vec3(colour) * colour.a, colour.a}; }

} // namespace

float BoxDistance(glm::vec2 point, glm::vec2 halfSize, float radius) {
    glm::vec2 beyond = glm::abs(point) - halfSize + radius;
    return glm::length(glm::max(beyond, 0.0f)) + std::min(std::max(beyond.x, beyond.y), 0.0f) - radius;
}

glm::vec3 CanvasVertex::WithoutEdge() const {
    if (int(style.x) != Box && int(style.x) != Picture) return position;
    glm::vec2 from(shape), half(shape.z, shape.w);
    return position + glm::vec3(glm::clamp(from, -half, half) - from, 0);
}

bool CanvasPainter::Run::Join(const Run& other) {
    if (material || other.material || wideShadow || other.wideShadow) return false;
    bool fits = (letters < 0 || other.letters < 0 || letters == other.letters) &&
                ((!picture && emoji < 0) || (!other.picture && other.emoji < 0) ||
                 (picture == other.picture && emoji == other.emoji));
    if (!fits) return false;
    letters = std::max(letters, other.letters);
    emoji = std::max(emoji, other.emoji);
    if (other.picture) picture = other.picture;
    return true;
}

void CanvasPainter::Clear() {
    vertices.clear();
    indices.clear();
    runs.clear();
}

/// Starts a run, unless the last one fits: whatever is added from here on needs these things of the graphics card.
void CanvasPainter::Begin(Run run) {
    if (!runs.empty() && runs.back().Join(run)) return;
    run.firstVertex = vertices.size();
    run.firstIndex = indices.size();
    runs.push_back(std::move(run));
}

void CanvasPainter::AddQuad(const CanvasVertex& pattern, const Rect& place, const Rect& texture) {
    uint32_t first = uint32_t(vertices.size());
    for (glm::vec2 corner : {glm::vec2(0, 0), glm::vec2(0, 1), glm::vec2(1, 1), glm::vec2(1, 0)}) {
        CanvasVertex& vertex = vertices.emplace_back(pattern);
        vertex.position = {place.min + corner * place.size, 0};
        vertex.place = texture.min + corner * texture.size;
    }
    for (uint32_t corner : {0, 1, 2, 0, 2, 3}) indices.push_back(first + corner);
    runs.back().vertexCount += 4;
    runs.back().indexCount += 6;
}

/// Adds a quad whose corners know where they lie in the shape.
void CanvasPainter::AddShape(CanvasVertex pattern, const Rect& shape, float margin, const Rect& texture) {
    glm::vec2 scale = glm::vec2(margin) / shape.size;
    pattern.shape = {0, 0, shape.size / 2.0f};
    AddQuad(pattern, {shape.min - margin, shape.size + 2 * margin},
            {texture.min - scale * texture.size, texture.size * (1.0f + 2.0f * scale)});
    SeeFrom(shape.Centre());
}

/// Lower left, upper left, upper right, lower right.
constexpr glm::vec2 corners[] = {{-1, -1}, {-1, 1}, {1, 1}, {1, -1}};

/// Tells the last quad where each of its corners lies in its shape.
void CanvasPainter::SeeFrom(glm::vec2 middle) {
    for (size_t i = vertices.size() - 4; i < vertices.size(); i++) {
        glm::vec2 from = glm::vec2(vertices[i].position) - middle;
        vertices[i].shape = {from, vertices[i].shape.z, vertices[i].shape.w};
    }
}

/// Adds a part of a shape, between two opposite corners.
void CanvasPainter::AddPart(const CanvasVertex& pattern, glm::vec2 from, glm::vec2 to, glm::vec2 middle) {
    AddQuad(pattern, {glm::min(from, to), glm::abs(to - from)});
    SeeFrom(middle);
}

void CanvasPainter::AddBox(const Rect& place, glm::vec4 radii, const Colour& fill, float border,
                           const Colour& borderColour) {
    bool bordered = border > 0 && borderColour.a > 0;
    if (place.size.x <= 0 || place.size.y <= 0 || (fill.a <= 0 && !bordered)) return;
    Begin({});
    CanvasVertex pattern{
        .colour = Multiplied(fill), .style = {CanvasVertex::Box, 0, border, -1}, .second = Multiplied(borderColour)};
    radii = glm::min(radii, glm::vec4(std::min(place.size.x, place.size.y) / 2));
    pattern.style.y = radii.x;
    if (radii == glm::vec4(radii.x)) return AddShape(pattern, place, EdgeOf(place));
    AddQuarters(pattern, place, radii);
}

/// Draws a quarter of the shape for each corner; every quarter is drawn as if all corners were like its own.
void CanvasPainter::AddQuarters(CanvasVertex pattern, const Rect& place, glm::vec4 radii) {
    glm::vec2 middle = place.Centre(), half = place.size / 2.0f;
    pattern.shape = {0, 0, half};
    for (int i = 0; i < 4; i++) {
        pattern.style.y = radii[i];
        AddPart(pattern, middle, middle + corners[i] * (half + EdgeOf(place)), middle);
    }
}

void CanvasPainter::AddShadow(const Rect& place, glm::vec4 radii, glm::vec2 offset, float blur, float spread,
                              const Colour& colour) {
    if (place.size.x <= 0 || place.size.y <= 0 || colour.a <= 0) return;
    constexpr float wide = 600; // with so wide a shadow, most of a panel's pixels are shadow
    Begin({.wideShadow = place.size.x + place.size.y > wide});
    float softness = std::max(blur / 2, 1e-3f); // the width of the bell, as in style sheets
    CanvasVertex pattern{.colour = Multiplied(colour),
                         .style = {CanvasVertex::Shadow, 0, softness, -1},
                         .second = {-offset.x, offset.y, spread, 0}};
    glm::vec2 half = place.size / 2.0f, middle = place.Centre() + glm::vec2(offset.x, -offset.y);
    float reach = spread + 1.5f * blur + EdgeOf(place);
    pattern.shape = {0, 0, half + spread};
    for (int i = 0; i < 4; i++) {
        float radius = std::min({radii[i], half.x, half.y});
        pattern.style.y = radius > 0 ? radius + spread : 0;
        // The shadow is left out below the largest upright rectangle that the shape covers, where nobody would see it.
        glm::vec2 outer = middle + corners[i] * (half + reach);
        glm::vec2 hidden = place.Centre() + corners[i] * glm::max(half - 0.3f * radius - EdgeOf(place), 0.0f);
        for (int axis : {0, 1})
            if ((hidden[axis] - middle[axis]) * corners[i][axis] < 0) hidden[axis] = middle[axis];
        AddPart(pattern, {middle.x, hidden.y}, outer, middle);
        AddPart(pattern, {hidden.x, middle.y}, {outer.x, hidden.y}, middle);
    }
}

void CanvasPainter::AddArc(glm::vec2 middle, float radius, float thickness, float start, float sweep,
                           const Colour& colour) {
    if (sweep <= 0 || radius <= 0) return;
    Begin({});
    float half = glm::radians(std::min(sweep, 360.0f) / 2), turn = glm::radians(start) + half;
    CanvasVertex pattern{.colour = Multiplied(colour),
                         .style = {CanvasVertex::Arc, radius, std::min(thickness, radius), -1},
                         .second = {std::sin(half), std::cos(half), 0, 0}};
    Rect place{middle - radius, glm::vec2(2 * radius)};
    AddShape(pattern, place, EdgeOf(place));
    // The shader's arc has its middle at the top.
    float sine = std::sin(turn), cosine = std::cos(turn);
    for (size_t i = vertices.size() - 4; i < vertices.size(); i++) {
        glm::vec4& shape = vertices[i].shape;
        shape = {shape.x * cosine - shape.y * sine, shape.x * sine + shape.y * cosine, shape.z, shape.w};
    }
}

void CanvasPainter::AddPicture(const Rect& place, const Rect& part, const TexturePtr& texture, glm::vec4 radii,
                               const Colour& tint, const MaterialPtr& material) {
    if (place.size.x <= 0 || place.size.y <= 0) return;
    Run run{.picture = texture, .material = material, .tint = tint};
    Begin(run);
    radii = glm::min(radii, glm::vec4(std::min(place.size.x, place.size.y) / 2));
    CanvasVertex pattern{.colour = Multiplied(tint), .style = {CanvasVertex::Picture, radii.x, 0, -1}};
    if (radii == glm::vec4(radii.x)) return AddShape(pattern, place, material ? 0 : EdgeOf(place), part);

    size_t first = vertices.size();
    AddQuarters(pattern, place, radii);
    for (size_t i = first; i < vertices.size(); i++)
        vertices[i].place = part.min + (glm::vec2(vertices[i].position) - place.min) / place.size * part.size;
}

void CanvasPainter::AddText(const TextLayout& text, glm::vec2 origin, const Colour& tint) {
    for (auto& stroke : text.Strokes())
        AddBox({origin + stroke.place.min, stroke.place.size}, glm::vec4(0), stroke.colour * tint);
    AddLetters(text, origin, tint, nullptr);
}

void CanvasPainter::AddTextShadow(const TextLayout& text, glm::vec2 origin, const TextShadow& shadow) {
    if (shadow.colour.a <= 0) return;
    origin += glm::vec2(shadow.offset.x, -shadow.offset.y);
    for (auto& stroke : text.Strokes())
        AddBox({origin + stroke.place.min, stroke.place.size}, glm::vec4(0), shadow.colour);
    AddLetters(text, origin, shadow.colour, &shadow);
}

/// The width of the edge of a letter's shadow in its distance field. An edge can't be wider than the field's range.
static float SoftEdge(const GlyphQuad& glyph, float blur) {
    float texels = glyph.texture.size.y * GlyphAtlas::pageSize / glyph.place.size.y;
    return std::min(2 * blur * texels, GlyphAtlas::fieldRange);
}

void CanvasPainter::AddLetters(const TextLayout& text, glm::vec2 origin, const Colour& tint, const TextShadow* shadow) {
    // Letters are drawn page by page: they hardly ever overlap, and most texts need one page only.
    for (int page = 0, done = 0; done < int(text.Glyphs().size()) && page < GlyphAtlas::PageCount(); page++) {
        bool begun = false;
        for (auto& glyph : text.Glyphs()) {
            if (glyph.page != page) continue;
            done++;
            if (shadow && glyph.coloured) continue;
            if (!std::exchange(begun, true)) Begin(glyph.coloured ? Run{.emoji = page} : Run{.letters = page});
            CanvasVertex pattern{.colour = Multiplied(glyph.coloured ? Colour(1, 1, 1, glyph.colour.a * tint.a)
                                                      : shadow       ? tint
                                                                     : glyph.colour * tint),
                                 .style = {glyph.coloured ? CanvasVertex::Picture : CanvasVertex::Letter, 0,
                                           shadow ? SoftEdge(glyph, shadow->blur) : 0, -1}};
            pattern.shape.y = origin.y + glyph.baseline;
            pattern.second = glyph.fit;
            Rect place{origin + glyph.place.min, glyph.place.size};
            if (glyph.coloured)
                AddShape(pattern, place, 0, glyph.texture);
            else
                AddQuad(pattern, place, glyph.texture);
        }
    }
}

void CanvasPainter::AddMesh(const MeshPtr& mesh, const MaterialPtr& material, const Colour& tint) {
    if (mesh && material) Begin({.material = material, .mesh = mesh, .tint = tint});
}

} // namespace lumora
