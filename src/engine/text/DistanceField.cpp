/*
 * Turns a FreeType outline into a bitmap that tells how far each pixel lies from the rim of the
 * letter: about 128 on the rim, more inside, less outside. Edges first breaks the outline into
 * short straight pieces. Those that OnRim accepts then lower the distances of the pixels around
 * them, and a last pass over the rows finds the sign from the winding number and writes the bytes.
 */
#include "engine/text/DistanceField.h"

#include <ft2build.h>
#include FT_OUTLINE_H

#include <glm/glm.hpp>

#include <algorithm>
#include <cmath>
#include <utility>

namespace lumora {

namespace {

struct Edge {
    glm::vec2 from, to;
};

/// An outline as short straight edges, in pixels.
class Edges {
public:
    Edges(const FT_Outline& outline, float scale) : scale(scale) {
        const FT_Outline_Funcs steps{
            [](const FT_Vector* to, void* self) { return static_cast<Edges*>(self)->Move(*to); },
            [](const FT_Vector* to, void* self) { return static_cast<Edges*>(self)->Line(*to); },
            [](const FT_Vector* by, const FT_Vector* to, void* self) {
                // A pull of 2/3 from each end towards the single control point gives exactly the
                // same curve as a cubic.
                return static_cast<Edges*>(self)->Curve(*by, *by, *to, 2.0f / 3);
            },
            [](const FT_Vector* by, const FT_Vector* next, const FT_Vector* to, void* self) {
                return static_cast<Edges*>(self)->Curve(*by, *next, *to, 1);
            },
            0,
            0};
        FT_Outline_Decompose(const_cast<FT_Outline*>(&outline), &steps, this);
        // Move closes the contour before it, so the last one is closed here. Winding relies on
        // closed contours.
        LineTo(start);
    }

    std::vector<Edge> all;

private:
    glm::vec2 Pixels(const FT_Vector& point) const { return glm::vec2(point.x, point.y) * scale; }

    int Move(const FT_Vector& to) {
        LineTo(start);
        start = at = Pixels(to);
        return 0;
    }
    int Line(const FT_Vector& to) {
        LineTo(Pixels(to));
        return 0;
    }
    /// Adds a cubic curve. A curve with a single control point becomes a cubic one when that point is pulled so far.
    int Curve(const FT_Vector& by, const FT_Vector& next, const FT_Vector& to, float pull) {
        // `a` keeps the start of the curve, since LineTo moves `at`.
        glm::vec2 a = at, d = Pixels(to), b = glm::mix(a, Pixels(by), pull), c = glm::mix(d, Pixels(next), pull);
        // The error of n even pieces is at most 0.75 * bend / n². A bend of 2.5 gives 11 pieces
        // and an error below 0.016; a bend of 0 gives a single piece.
        float bend = std::max(glm::length(a - 2.0f * b + c), glm::length(b - 2.0f * c + d));
        int pieces = 1 + int(std::sqrt(bend * 40)); // off by less than a fiftieth of a pixel
        for (int i = 1; i <= pieces; i++) {
            float t = float(i) / float(pieces), u = 1 - t;
            LineTo(u * u * u * a + 3 * u * u * t * b + 3 * u * t * t * c + t * t * t * d);
        }
        return 0;
    }
    void LineTo(glm::vec2 to) {
        // Short pieces touch few pixels, and lie either on the rim of the letter or within it.
        int pieces = 1 + int(glm::distance(at, to) / 3);
        // A line without length adds no edge, since OnRim and SquaredDistance divide by the
        // length. A line of 10 pixels becomes 4 pieces of 2.5, and the last ends exactly at `to`.
        for (glm::vec2 from = at; at != to && pieces > 0; pieces--) {
            glm::vec2 next = pieces == 1 ? to : from + (to - from) / float(pieces);
            all.push_back({from, next});
            from = next;
        }
        at = to;
    }

    float scale;
    glm::vec2 start{0}, at{0};
};

/// How often the outline runs around a point; 0: it lies outside.
int Winding(const std::vector<Edge>& edges, glm::vec2 point) {
    int winding = 0;
    for (const Edge& edge : edges) {
        // One end counts and the other does not, so a corner between two rising edges is counted
        // once. Level edges count as neither, which keeps the division below from dividing by
        // zero.
        bool up = edge.from.y <= point.y && edge.to.y > point.y, down = edge.to.y <= point.y && edge.from.y > point.y;
        if (!up && !down) continue;
        float part = (point.y - edge.from.y) / (edge.to.y - edge.from.y);
        if (edge.from.x + part * (edge.to.x - edge.from.x) > point.x) winding += up ? 1 : -1;
    }
    return winding;
}

/// Where strokes of a letter overlap, the edge of one may run inside the other.
bool OnRim(const std::vector<Edge>& edges, const Edge& edge) {
    glm::vec2 along = edge.to - edge.from, middle = (edge.from + edge.to) / 2.0f;
    // Looks a hundredth of a pixel to either side of the middle. With windings of 1 and 2 there,
    // the edge lies within the letter and is left out.
    glm::vec2 aside = glm::vec2(-along.y, along.x) * (0.01f / glm::length(along));
    return !Winding(edges, middle + aside) || !Winding(edges, middle - aside);
}

float SquaredDistance(glm::vec2 point, const Edge& edge) {
    glm::vec2 along = edge.to - edge.from, from = point - edge.from;
    // Beyond an end, the end itself is nearest: from (3, 1) to the edge (0, 0)-(2, 0), the part
    // 1.5 becomes 1 and the result is 2.
    float part = std::clamp(glm::dot(from, along) / glm::dot(along, along), 0.0f, 1.0f);
    glm::vec2 away = from - along * part;
    return glm::dot(away, away);
}

} // namespace

// `scale` is in pixels per unit of the outline; `spread` is in pixels and must be above 0.
GlyphBitmap DistanceField(const FT_Outline& outline, float scale, int spread) {
    std::vector<Edge> edges = Edges(outline, scale).all;
    if (edges.empty()) return {};
    glm::vec2 min = edges[0].from, max = min;
    // The starts are enough, since in closed contours each end is also a start.
    for (const Edge& edge : edges) {
        min = glm::min(min, edge.from);
        max = glm::max(max, edge.from);
    }
    // With x from 1.2 to 5.5 and a spread of 4, the field runs from -3 to 10 and is 13 pixels
    // wide.
    glm::ivec2 corner = glm::ivec2(glm::floor(min)) - spread, end = glm::ivec2(glm::ceil(max)) + spread;
    GlyphBitmap field{end.x - corner.x, end.y - corner.y, corner.x, end.y, {}};

    // Distances stay squared until the end, and start at the largest that the field can show.
    std::vector<float> distances(size_t(field.width) * field.height, float(spread * spread));
    for (const Edge& edge : edges) {
        if (!OnRim(edges, edge)) continue;
        // The field has the same margin around all edges, so this box never leaves it. Pixels
        // outside the box are farther away than `spread`.
        glm::ivec2 from = glm::ivec2(glm::floor(glm::min(edge.from, edge.to))) - spread - corner;
        glm::ivec2 to = glm::ivec2(glm::ceil(glm::max(edge.from, edge.to))) + spread - corner;
        for (int y = from.y; y < to.y; y++)
            for (int x = from.x; x < to.x; x++) {
                float& distance = distances[size_t(y) * field.width + x];
                distance = std::min(distance, SquaredDistance(glm::vec2(corner) + glm::vec2(x, y) + 0.5f, edge));
            }
    }

    field.pixels.resize(distances.size());
    for (int y = 0; y < field.height; y++) {
        // The places where the outline crosses this row, and whether it runs up or down there.
        float height = float(corner.y + y) + 0.5f;
        std::vector<std::pair<float, int>> crossings;
        for (const Edge& edge : edges) {
            bool up = edge.from.y <= height && edge.to.y > height, down = edge.to.y <= height && edge.from.y > height;
            if (!up && !down) continue;
            float part = (height - edge.from.y) / (edge.to.y - edge.from.y);
            crossings.emplace_back(edge.from.x + part * (edge.to.x - edge.from.x), up ? 1 : -1);
        }
        std::sort(crossings.begin(), crossings.end());
        int winding = 0;
        auto next = crossings.begin();
        for (int x = 0; x < field.width; x++) {
            // Adds up the crossings to the left, where Winding takes those to the right. Over a
            // closed outline both together give 0, so they are zero at the same pixels, and one
            // pass serves the whole row.
            for (; next != crossings.end() && next->first < float(corner.x + x) + 0.5f; ++next) winding += next->second;
            float distance = std::sqrt(distances[size_t(y) * field.width + x]) * (winding ? 1 : -1);
            // The outline's y runs upwards, so the lowest row is written last. With a spread of 4,
            // a pixel 2 inside gives 192, one 2 outside gives 65, and those far outside give 1.
            field.pixels[size_t(field.height - 1 - y) * field.width + x] =
                uint8_t(std::clamp(128.5f + distance * 127 / float(spread), 0.0f, 255.0f));
        }
    }
    return field;
}

} // namespace lumora
