/*
 * Builds smooth meshes from hoops: the shape methods describe a tube, a disc or a ring as a row of
 * hoops, and Add gives the hoops their corners and joins neighbours by triangles. Calls append to
 * the same data and return the object, so several shapes can be chained into one mesh. A shape's
 * first hoop is not joined backwards, which keeps it apart from the shape added before.
 */
#include "xr/controllers/Tubes.h"

#include <glm/gtc/constants.hpp>
#include <glm/gtx/quaternion.hpp>

namespace lumora {

/// The corners around a tube, and the steps over a quarter of a circle.
static constexpr int tubeSides = 20, quarterSteps = 4;

/// Sine and cosine, from 0 to 90 degrees.
static glm::vec2 OnQuarter(int step) {
    float angle = glm::half_pi<float>() * float(step) / quarterSteps;
    return {std::sin(angle), std::cos(angle)};
}

Tubes& Tubes::AddRounded(std::vector<Bead> beads) {
    // A bead's direction runs from the one before to the one after; an end uses itself for the
    // missing neighbour. Beads in one place have no direction and get z. There must be at least
    // one bead.
    auto along = [&](size_t i) {
        glm::vec3 way = Normalised(beads[std::min(i + 1, beads.size() - 1)].place - beads[i ? i - 1 : 0].place);
        return way == glm::vec3(0) ? glm::vec3(0, 0, 1) : way;
    };
    std::vector<Hoop> hoops;
    auto addCap = [&](size_t end, int step) {
        glm::vec2 arc = OnQuarter(step) * glm::vec2(end ? 1 : -1, 1);
        auto [place, radius] = beads[end];
        hoops.push_back({{place + along(end) * radius * arc.x, radius * arc.y}, along(end), arc.x});
    };
    // The first cap grows from its tip, the last one shrinks to its tip. Step 0 is left out, as it
    // would repeat the end bead's own hoop.
    for (int step = quarterSteps; step > 0; step--) addCap(0, step);
    for (size_t i = 0; i < beads.size(); i++) hoops.push_back({beads[i], along(i)});
    for (int step = 1; step <= quarterSteps; step++) addCap(beads.size() - 1, step);
    return Add(hoops);
}

Tubes& Tubes::AddDisc(glm::vec3 place, float radius, float height) {
    const glm::vec3 up(0, 1, 0);
    // Both rounded edges must fit into the height: a radius of 0.02 and a height of 0.01 give
    // 0.0045, which leaves 0.001 of straight side between them.
    float edge = std::min(radius, height) * 0.45f;
    std::vector<Hoop> hoops{{{place, 0}, up, -1}};
    for (float side : {-1, 1})
        for (int step = 0; step <= quarterSteps; step++) {
            glm::vec2 arc = OnQuarter(side < 0 ? quarterSteps - step : step);
            float above = height / 2 + side * (height / 2 - edge + edge * arc.x);
            hoops.push_back({{place + up * above, radius - edge + edge * arc.y}, up, side * arc.x});
        }
    hoops.push_back({{place + up * height, 0}, up, 1});
    return Add(hoops);
}

Tubes& Tubes::AddRing(float radius, float thickness) {
    constexpr int steps = 2 * tubeSides;
    std::vector<Hoop> hoops;
    // The last hoop stands at 360 degrees, on top of the first, and so closes the ring.
    for (int step = 0; step <= steps; step++) {
        glm::quat turn = Euler(0, 360.0f * float(step) / steps, 0);
        hoops.push_back({{turn * glm::vec3(0, 0, radius), thickness / 2}, turn * glm::vec3(1, 0, 0)});
    }
    return Add(hoops);
}

Tubes& Tubes::Add(const std::vector<Hoop>& hoops) {
    // A hoop is turned as little as possible against the one before, so that the tube does not twist.
    glm::quat frame(1, 0, 0, 0);
    for (const Hoop& hoop : hoops) {
        // glm::rotation expects unit vectors, so a hoop's direction must have the length 1.
        frame = glm::rotation(frame * glm::vec3(0, 0, 1), hoop.along) * frame;
        auto first = uint32_t(data.vertices.size() / 6);
        for (uint32_t side = 0; side < tubeSides; side++) {
            float angle = glm::two_pi<float>() * float(side) / tubeSides;
            glm::vec3 out = frame * glm::vec3(std::cos(angle), std::sin(angle), 0);
            glm::vec3 place = hoop.bead.place + out * hoop.bead.radius;
            // The two parts act as cosine and sine, so the normal keeps the length 1. The max
            // keeps a lean that rounding has pushed past 1 from giving the root of a negative
            // number.
            glm::vec3 normal = out * std::sqrt(std::max(0.0f, 1 - hoop.lean * hoop.lean)) + hoop.along * hoop.lean;
            data.vertices.insert(data.vertices.end(), {place.x, place.y, place.z, normal.x, normal.y, normal.z});
            if (&hoop == &hoops.front()) continue;
            // The remainder closes the hoop: after side 19 comes side 0 again.
            uint32_t here = first + side, next = first + (side + 1) % tubeSides;
            data.indices.insert(data.indices.end(),
                                {here - tubeSides, here, next, here - tubeSides, next, next - tubeSides});
        }
    }
    return *this;
}

MaterialPtr Tubes::Surface(const Colour& colour) {
    auto material = std::make_shared<Material>("shaded");
    material->Set("_Colour", colour);
    return material;
}

} // namespace lumora
