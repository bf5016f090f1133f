#pragma once

#include "engine/base/Maths.h"

#include <vector>

namespace lumora {

class Camera;
class Object;

/// The clips of a canvas, each within another one or none. They are known by their numbers; -1 is none.
class ClipAreas {
public:
    size_t Count() const { return areas.size(); }
    /// Forgets those that were added after so many.
    void Shorten(size_t count) { areas.resize(count); }
    /// A rounded rectangle in a frame of its own.
    int Add(const Rect& place, float radius, const glm::mat4& toCanvas, const glm::mat4& fromCanvas, int around);
    /// The same one, hiding what is inside.
    int AddOpposite(int clip);
    int Around(int clip) const { return areas[size_t(clip)].around; }

    /// Whether they leave a point of the canvas open.
    bool Show(int clip, glm::vec2 point) const;
    /// Whether nothing in an upright rectangle of the canvas can be seen. Where that is hard to tell: false.
    bool Hide(int clip, const Rect& part) const;
    /// Whether nothing in it is hidden. Where that is hard to tell: false.
    bool ShowWhole(int clip, const Rect& part) const;
    /// What `interface.glsl` has to know of these; each stands behind the one around it.
    std::vector<glm::vec4> Rows(const std::vector<int>& clips) const;
    /// The upright rectangle on the target, in pixels, outside which all is hidden: other shaders know no better.
    /// Without a camera the canvas lies on the screen.
    Rect Bounds(int clip, const Object& canvas, const Camera* camera) const;

private:
    struct Area {
        /// Lead from the canvas into its own frame, where its middle is the origin; with half its size.
        glm::vec4 right{0}, up{0};
        float radius = 0;
        int around = -1;
        bool opposite = false;
        glm::vec3 corners[4];
    };
    std::vector<Area> areas;
};

} // namespace lumora
