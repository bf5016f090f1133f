/*
 * Keeps rounded clip areas in one list and tests points and rectangles of the canvas against them.
 * A clip's number is its index, and `around` links it to the clip that encloses it, so the
 * enclosing one has to be added first. The tests follow these links outwards until -1, and a point
 * shows only if each clip on the way lets it through. Rows and Bounds turn the same areas into
 * data for drawing.
 */
#include "engine/ui/ClipAreas.h"

#include "engine/graphics/Camera.h"
#include "engine/ui/CanvasPainter.h"

namespace lumora {

int ClipAreas::Add(const Rect& place, float radius, const glm::mat4& toCanvas, const glm::mat4& from, int around) {
    glm::vec2 middle = place.Centre(), half = place.size / 2.0f;
    // The first two rows of `from`, without the z column since canvas points have z = 0.
    // Subtracting the middle lets BoxDistance measure around the origin.
    Area area{.right = {from[0].x, from[1].x, from[3].x - middle.x, half.x},
              .up = {from[0].y, from[1].y, from[3].y - middle.y, half.y},
              .radius = std::min({radius, half.x, half.y}),
              .around = around};
    for (int i = 0; i < 4; i++)
        area.corners[i] = toCanvas * glm::vec4(place.min + place.size * glm::vec2(i % 2, i / 2), 0, 1);
    areas.push_back(area);
    return int(areas.size()) - 1;
}

int ClipAreas::AddOpposite(int clip) {
    // The copy keeps `around`, so the opposite lies beside its model, within the same outer clip.
    areas.push_back(areas[size_t(clip)]);
    areas.back().opposite = true;
    return int(areas.size()) - 1;
}

bool ClipAreas::Show(int clip, glm::vec2 point) const {
    for (; clip >= 0; clip = Around(clip)) {
        const Area& area = areas[size_t(clip)];
        glm::vec3 from(point, 1);
        glm::vec2 there(glm::dot(glm::vec3(area.right), from), glm::dot(glm::vec3(area.up), from));
        // A point right on the edge has distance 0: the clip shows it, its opposite hides it.
        if ((BoxDistance(there, {area.right.w, area.up.w}, area.radius) > 0) != area.opposite) return false;
    }
    return true;
}

bool ClipAreas::Hide(int clip, const Rect& part) const {
    for (; clip >= 0; clip = Around(clip)) {
        const Area& area = areas[size_t(clip)];
        if (area.opposite) continue;
        auto beyond = [&](auto&& isBeyond) { return std::ranges::all_of(area.corners, isBeyond); };
        // Only the canvas axes are tried, so a turned clip may miss the part and still give false.
        for (int axis : {0, 1})
            if (beyond([&](auto& corner) { return corner[axis] < part.min[axis]; }) ||
                beyond([&](auto& corner) { return corner[axis] > part.Max()[axis]; }))
                return true;
    }
    return false;
}

bool ClipAreas::ShowWhole(int clip, const Rect& part) const {
    for (int above = clip; above >= 0; above = Around(above))
        if (areas[size_t(above)].opposite) return false;
    // Without opposites the visible area is convex, so four visible corners prove the whole
    // rectangle visible.
    auto shown = [&](glm::vec2 corner) { return Show(clip, part.min + corner * part.size); };
    return shown({0, 0}) && shown({1, 0}) && shown({0, 1}) && shown({1, 1});
}

std::vector<glm::vec4> ClipAreas::Rows(const std::vector<int>& clips) const {
    std::vector<glm::vec4> rows;
    for (int clip : clips) {
        const Area& area = areas[size_t(clip)];
        // Links become positions in `clips`: for {2, 5} with 5 inside 2, the second clip gets 0.
        auto around = std::find(clips.begin(), clips.end(), area.around);
        rows.push_back(area.right);
        rows.push_back(area.up);
        rows.push_back(
            {area.radius, around == clips.end() ? -1 : int(around - clips.begin()), area.opposite ? 1 : 0, 0});
    }
    return rows;
}

Rect ClipAreas::Bounds(int clip, const Object& canvas, const Camera* camera) const {
    glm::vec2 min(-1e6f), max(1e6f);
    for (; clip >= 0; clip = Around(clip)) {
        if (areas[size_t(clip)].opposite) continue;
        glm::vec2 from(1e6f), to(-1e6f);
        for (glm::vec3 corner : areas[size_t(clip)].corners) {
            glm::vec3 point = canvas.ToWorld(corner);
            if (camera) point = camera->WorldToScreen(point);
            from = glm::min(from, glm::vec2(point));
            to = glm::max(to, glm::vec2(point));
        }
        min = glm::max(min, from);
        max = glm::min(max, to);
    }
    // Clips that don't overlap, say 0 to 10 and 20 to 30, would give -10; the size becomes 0
    // instead.
    return {min, glm::max(max - min, glm::vec2(0))};
}

} // namespace lumora
