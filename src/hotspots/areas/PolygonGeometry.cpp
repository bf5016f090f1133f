#include "hotspots/areas/PolygonGeometry.h"

#include "engine/base/Texts.h"

#include <fmt/format.h>

#include <algorithm>
#include <array>
#include <cmath>
#include <numeric>
#include <stdexcept>

namespace lumora {

namespace {

constexpr float maxArcDegrees = 10;
constexpr int maxSubdivideDepth = 8;
/// Far more corners than anybody draws. Cutting more into triangles would hold up the frame.
constexpr size_t maxCorners = 2000;

using Triangle = std::array<size_t, 3>;

/// Keeps an area that lies behind the viewer in one piece: 170, -170 become 170, 190.
void UnwrapAngles(std::vector<PolygonCorner>& corners) {
    for (size_t i = 1; i < corners.size(); i++)
        corners[i].pan = corners[i - 1].pan + WrapSigned(corners[i].pan - corners[i - 1].pan);
}

/// Positive when the way from a over b to c bends to one side, negative for the other side.
float Turn(glm::vec2 a, glm::vec2 b, glm::vec2 c) { return (b.x - a.x) * (c.y - a.y) - (b.y - a.y) * (c.x - a.x); }

bool IsEar(const std::vector<glm::vec2>& corners, const std::vector<size_t>& left, Triangle ear) {
    glm::vec2 a = corners[ear[0]], b = corners[ear[1]], c = corners[ear[2]];
    return Turn(a, b, c) > 0 && std::ranges::none_of(left, [&](size_t i) {
               glm::vec2 other = corners[i];
               if (other == a || other == b || other == c) return false;
               return Turn(a, b, other) >= 0 && Turn(b, c, other) >= 0 && Turn(c, a, other) >= 0;
           });
}

/// Cuts off corner after corner, as long as there is one that can be cut off.
std::vector<Triangle> ClipEars(const std::vector<glm::vec2>& corners) {
    std::vector<size_t> left(corners.size());
    std::iota(left.begin(), left.end(), 0);
    float area = 0;
    for (size_t i = 2; i < corners.size(); i++) area += Turn(corners[0], corners[i - 1], corners[i]);
    if (area <= 0) std::ranges::reverse(left);

    std::vector<Triangle> triangles;
    for (size_t at = 0, failed = 0; left.size() > 2 && failed < left.size(); at = (at + 1) % left.size()) {
        size_t count = left.size();
        Triangle ear{left[(at + count - 1) % count], left[at], left[(at + 1) % count]};
        failed++;
        if (!IsEar(corners, left, ear)) continue;
        triangles.push_back(ear);
        left.erase(left.begin() + at);
        failed = 0;
    }
    return triangles;
}

/// The corners on the plane that touches the sphere in the area's middle: there, great circles are straight. Empty for
/// an area that reaches too far around the viewer.
std::vector<glm::vec2> OnTouchingPlane(const std::vector<glm::vec3>& directions) {
    constexpr float leastDepth = 0.01f;
    glm::vec3 middle{0};
    for (size_t i = 0; i < directions.size(); i++)
        middle += glm::cross(directions[i], directions[(i + 1) % directions.size()]);
    if (glm::dot(middle, directions[0]) < 0) middle = -middle;
    glm::quat toPlane = glm::inverse(LookRotation(middle));
    std::vector<glm::vec2> points;
    for (glm::vec3 direction : directions) {
        glm::vec3 place = toPlane * direction;
        if (place.z < leastDepth) return {};
        points.emplace_back(-place.x / place.z, place.y / place.z); // to the left and up, as pan and tilt
    }
    return points;
}

std::vector<Triangle> CutUp(const std::vector<PolygonCorner>& corners, const std::vector<glm::vec3>& directions) {
    auto triangles = ClipEars(OnTouchingPlane(directions));
    if (triangles.size() + 2 >= corners.size()) return triangles;
    // The plane of pan and tilt is torn apart above and below the viewer, but has room for what reaches around him.
    std::vector<glm::vec2> points;
    for (auto [tilt, pan] : corners) points.emplace_back(pan, tilt);
    auto others = ClipEars(points);
    return others.size() < triangles.size() ? triangles : others;
}

float ArcDegrees(glm::vec3 a, glm::vec3 b) {
    return glm::degrees(std::atan2(glm::length(glm::cross(a, b)), glm::dot(a, b)));
}

void SubdivideTriangle(glm::vec3 a, glm::vec3 b, glm::vec3 c, int depth, std::vector<glm::vec3>& points) {
    if (depth >= maxSubdivideDepth ||
        std::max({ArcDegrees(a, b), ArcDegrees(b, c), ArcDegrees(c, a)}) <= maxArcDegrees) {
        points.insert(points.end(), {a, b, c});
        return;
    }
    glm::vec3 ab = Normalised(a + b), bc = Normalised(b + c), ca = Normalised(c + a);
    SubdivideTriangle(a, ab, ca, depth + 1, points);
    SubdivideTriangle(ab, b, bc, depth + 1, points);
    SubdivideTriangle(ca, bc, c, depth + 1, points);
    SubdivideTriangle(ab, bc, ca, depth + 1, points);
}

/// Leaves out the end of the edge, where the next one begins.
void SubdivideEdge(glm::vec3 from, glm::vec3 to, std::vector<glm::vec3>& points) {
    float arc = ArcDegrees(from, to);
    int steps = std::max(1, int(std::ceil(arc / maxArcDegrees)));
    glm::vec3 aside = Normalised(to - from * glm::dot(from, to));
    for (int i = 0; i < steps; i++) {
        float angle = glm::radians(arc) * i / steps;
        points.push_back(from * std::cos(angle) + aside * std::sin(angle));
    }
}

} // namespace

std::vector<PolygonCorner> CollectVertices(std::string_view text, std::string_view polyType) {
    if (polyType != "vertex" && polyType != "polystring")
        throw std::runtime_error(fmt::format("Type not recognized: {}", polyType));
    auto angle = [](const std::string& part) {
        auto number = ReadNumber(part);
        if (!number || !std::isfinite(float(*number)))
            throw std::runtime_error(fmt::format("\"{}\" is no angle", part));
        return float(*number);
    };
    auto parts = Split(text, "|");
    size_t tilt = polyType == "vertex" ? 0 : 1;
    std::vector<PolygonCorner> corners;
    for (size_t i = 0; i + 1 < parts.size(); i += 2)
        corners.push_back({angle(parts[i + tilt]), angle(parts[i + 1 - tilt])});
    return corners;
}

PolygonGeometry::PolygonGeometry(std::vector<PolygonCorner> corners, float radius) {
    if (corners.empty() || corners.size() > maxCorners)
        throw std::runtime_error(fmt::format("it has {} corners", corners.size()));
    // Authors may repeat the first corner at the end, and a double click leaves a corner twice.
    corners.erase(std::unique(corners.begin(), corners.end()), corners.end());
    if (corners.size() > 1 && corners.back() == corners.front()) corners.pop_back();
    UnwrapAngles(corners);

    std::vector<glm::vec3> directions;
    for (auto [tilt, pan] : corners) directions.push_back(PanTiltPoint(pan, tilt, 1));
    for (auto [a, b, c] : CutUp(corners, directions))
        SubdivideTriangle(directions[a], directions[b], directions[c], 0, triangles);
    for (size_t i = 0; i < corners.size(); i++)
        SubdivideEdge(directions[i], directions[(i + 1) % corners.size()], outline);
    for (auto* points : {&triangles, &outline})
        for (glm::vec3& point : *points) point *= radius;
}

} // namespace lumora
