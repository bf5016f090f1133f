#pragma once

#include "engine/base/Event.h"
#include "engine/graphics/Texture.h"
#include "engine/scene/Object.h"

#include <array>
#include <optional>

namespace lumora {

constexpr uint32_t LayerBit(int layer) { return 1u << layer; }

/// Draws what its layers hold, from its object's place. "The main camera" is the enabled one whose object has the tag
/// "MainCamera".
class Camera : public Component {
public:
    void OnEnable() override;
    void OnDisable() override;

    static Camera* Main();
    /// All enabled ones, in the order of drawing.
    static std::vector<Ref<Camera>> ByDepth();

    /// Lower ones draw first.
    float depth = 0;
    /// The vertical angle, degrees.
    float fieldOfView = 60;
    float nearPlane = 0.1f, farPlane = 1000;
    uint32_t mask = ~0u;
    /// None: what is there already stays.
    std::optional<Colour> clearColour = Colour(0, 0, 0, 1);
    /// Null: the window, or the picture in its place.
    std::shared_ptr<RenderTarget> target;
    /// Width by height; 0: that of the target.
    float aspect = 0;
    /// Where the middle of its picture lies, one metre ahead: an eye sees further to one side than to the other.
    glm::vec2 shift{0};
    /// The part of the target that it fills, from 0 to 1.
    Rect viewport{{0, 0}, {1, 1}};
    /// It draws nothing itself, and shows its own field of view cut from the target of this earlier camera.
    Ref<Camera> mirrors;

    Event<> beforeRender;
    /// The picture can be read, or drawn over.
    Event<> afterRender;
    /// Draws at once, though it may be disabled.
    void Render();

    float Aspect() const;
    glm::vec2 PixelSize() const;
    /// What it sees one metre ahead, in metres. Setting it sets field of view, aspect and shift.
    Rect Window() const;
    void SetWindow(const Rect& window);
    glm::mat4 ViewMatrix() const;
    /// The same, as if it stood at the origin.
    glm::mat4 RotationMatrix() const;
    glm::mat4 ProjectionMatrix() const;
    /// Pixels from the lower left; z is the distance along the view, negative behind the camera.
    glm::vec3 WorldToScreen(glm::vec3 point) const;
    glm::vec3 ScreenToWorld(glm::vec2 pixel, float distance) const;
    /// Starts at the near plane.
    Ray ScreenRay(glm::vec2 pixel) const;
    /// Six planes whose normals point inward: dot(xyz, point) + w >= 0 inside.
    std::array<glm::vec4, 6> FrustumPlanes() const;
};

} // namespace lumora
