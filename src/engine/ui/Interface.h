#pragma once

#include "engine/base/Event.h"
#include "engine/graphics/Camera.h"
#include "engine/pointers/Pointers.h"
#include "engine/ui/KeyRing.h"

#include <vector>

namespace lumora {

/// Keeps the interface going: places what has changed, draws the screen's canvases over the finished view, and tells
/// pointers what they touch. One, made after the pointers and the renderer.
class Interface : public PointerCaster {
public:
    /// Works in the world's Layout stage for as long as this lives.
    Interface();
    ~Interface() override;

    void Cast(const Ray& ray, std::optional<glm::vec2> position, std::vector<PointerHit>& hits) override;
    std::optional<glm::vec2> Middle(const Object& object) const override;
    glm::vec2 SeenSize(const Object& object) const override;

    /// The part of the window, in pixels, that a camera shows which has the main camera's place and direction.
    static Rect PartOfWindow(const Camera& lens);
    /// Draws the screen's canvases over the picture of such a camera, except those on layers that it doesn't see. Call
    /// this in its `overlay`.
    static void DrawOver(const Camera& lens);

    /// Off while a headset's view is drawn: no canvas in the world is drawn among those over the screen then.
    static inline bool viewIsFlat = true;

private:
    KeyRing keyRing;
    Subscription layout, overlay;
};

} // namespace lumora
