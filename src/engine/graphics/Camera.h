#pragma once

#include "engine/base/Event.h"
#include "engine/graphics/Texture.h"
#include "engine/scene/Object.h"

#include <array>
#include <optional>

namespace lumora {

constexpr uint32_t LayerBit(int layer) { return 1u << layer; }

/// Draws the objects on its layers, seen from its own object's place. "The main camera" is the enabled one whose object
/// has the tag "MainCamera".
class Camera : public Component {
public:
    void OnEnable() override;
    void OnDisable() override;

    static Camera* Main();
    /// The enabled cameras, in the order of drawing.
    static std::vector<Ref<Camera>> ByDepth();

    /// Cameras with a lower depth draw first.
    float depth = 0;
    /// The vertical angle, degrees.
    float fieldOfView = 60;
    float nearPlane = 0.1f, farPlane = 1000;
    uint32_t mask = ~0u;
    /// Something opaque lies over the whole view: the camera needs to draw nothing.
    bool covered = false;
    /// The colour that fills the target first. None: the picture that is there already stays.
    std::optional<Colour> clearColour = Colour(0, 0, 0, 1);
    /// Where the camera draws. Null: the window, or the picture in its place.
    std::shared_ptr<RenderTarget> target;
    /// Width by height of the picture; 0: that of the target.
    float aspect = 0;
    /// Where the middle of the picture lies, one metre ahead: an eye sees further to one side than to the other.
    glm::vec2 shift{0};
    /// The part of the target that the picture fills, from 0 to 1.
    Rect viewport{{0, 0}, {1, 1}};
    /// When set, this camera draws nothing itself: it copies its own field of view from the target of this earlier
    /// camera.
    Ref<Camera> mirrors;

    /// Raised before the camera draws. Raised twice in a frame that is first compared with the last one and then drawn.
    Event<> beforeRender;
    /// Raised to draw more over what the camera has drawn. Raised twice in a frame, like `beforeRender`.
    Event<> overlay;
    /// Raised when the camera has drawn: the picture can be read, or drawn over.
    Event<> afterRender;
    /// Draws at once, even when the camera is disabled.
    void Render();

    float Aspect() const;
    glm::vec2 PixelSize() const;
    /// The rectangle that the camera sees one metre ahead, in metres. Setting it sets field of view, aspect and shift.
    Rect Window() const;
    void SetWindow(const Rect& window);
    glm::mat4 ViewMatrix() const;
    /// The view matrix that the camera would have at the world's origin.
    glm::mat4 RotationMatrix() const;
    glm::mat4 ProjectionMatrix() const;
    /// Makes pixels of the window out of places in the world, for things that are drawn with the screen's interface.
    glm::mat4 ToPixels() const;
    /// Pixels from the lower left; z is the distance along the view, negative behind the camera.
    glm::vec3 WorldToScreen(glm::vec3 point) const;
    glm::vec3 ScreenToWorld(glm::vec2 pixel, float distance) const;
    /// The ray through a pixel. It starts at the near plane.
    Ray ScreenRay(glm::vec2 pixel) const;
    /// Six planes whose normals point inward: dot(xyz, point) + w >= 0 inside.
    std::array<glm::vec4, 6> FrustumPlanes() const;
};

} // namespace lumora
