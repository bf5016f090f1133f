#pragma once

#include "engine/base/Maths.h"

#include <vector>

namespace lumora {

class Camera;
class Object;

/// The clips of a canvas, where a clip may lie within another one. They are known by their numbers; -1 is none.
class ClipAreas {
public:
    size_t Count() const { return areas.size(); }
    /// Keeps only the first `count` clips.
    void Shorten(size_t count) { areas.resize(count); }
    /// Adds a rounded rectangle that stands in a frame of its own.
    int Add(const Rect& place, float radius, const glm::mat4& toCanvas, const glm::mat4& fromCanvas, int around);
    /// Adds the opposite of a clip, which hides what is inside.
    int AddOpposite(int clip);
    int Around(int clip) const { return areas[size_t(clip)].around; }

    /// Whether the clip, and all around it, show this point of the canvas.
    bool Show(int clip, glm::vec2 point) const;
    /// Whether nothing in an upright rectangle of the canvas can be seen. Where that is hard to tell: false.
    bool Hide(int clip, const Rect& part) const;
    /// Whether nothing in that rectangle is hidden. Where that is hard to tell: false.
    bool ShowWhole(int clip, const Rect& part) const;
    /// The clips in the form that `interface.glsl` wants. A clip stands behind the one around it.
    std::vector<glm::vec4> Rows(const std::vector<int>& clips) const;
    /// The upright rectangle on the target, in pixels, outside which everything is hidden: for shaders that know no
    /// other clips. Without a camera the canvas lies on the screen.
    Rect Bounds(int clip, const Object& canvas, const Camera* camera) const;

private:
    struct Area {
        /// Lead from the canvas into the clip's own frame, where its middle is the origin; `w` is half its size.
        glm::vec4 right{0}, up{0};
        float radius = 0;
        int around = -1;
        bool opposite = false;
        glm::vec3 corners[4];
    };
    std::vector<Area> areas;
};

} // namespace lumora
