#pragma once

#include "engine/base/Event.h"
#include "engine/scene/Object.h"

#include <array>

namespace lumora {

/// The place of an interface object within its parent's rectangle. Its size is the parent's times (anchorMax -
/// anchorMin) plus the size offset; its pivot stands at `position` from the anchors' own pivot point.
class Rectangle : public Component {
public:
    /// A new interface object with a rectangle of this size in the middle of its parent.
    static Rectangle& Create(std::string name, Object& parent, glm::vec2 size = {0, 0});

    void Awake() override;
    void OnEnable() override;
    void OnDisable() override;

    glm::vec2 AnchorMin() const { return anchorMin; }
    glm::vec2 AnchorMax() const { return anchorMax; }
    glm::vec2 Pivot() const { return pivot; }
    glm::vec2 Position() const { return position; }
    glm::vec2 SizeOffset() const { return sizeOffset; }

    Rectangle& SetAnchors(glm::vec2 min, glm::vec2 max);
    Rectangle& SetPivot(glm::vec2 value);
    Rectangle& SetPosition(glm::vec2 value);
    Rectangle& SetSizeOffset(glm::vec2 value);
    /// Nearer to the viewer when negative.
    Rectangle& SetDepth(float z);

    /// Anchor and pivot at the same point of the parent, 0,0 lower left to 1,1 upper right.
    Rectangle& Pin(glm::vec2 point, glm::vec2 offset, glm::vec2 size);
    /// As large as the parent, less these margins.
    Rectangle& Fill(float left = 0, float bottom = 0, float right = 0, float top = 0);

    /// Its size after the last layout, and its corners around its own pivot.
    glm::vec2 Size() const { return size; }
    Rect Local() const { return {-pivot * size, size}; }
    /// Lower left, upper left, upper right, lower right.
    std::array<glm::vec3, 4> WorldCorners() const;

    /// Everything below is measured and placed again before the next picture.
    void MarkDirty();
    /// Lays out everything below now.
    void LayOutNow();
    /// After its size has changed.
    Event<> onResized;

private:
    friend class LayoutPass;
    glm::vec2 anchorMin{0.5f}, anchorMax{0.5f}, pivot{0.5f}, position{0}, sizeOffset{0}, size{0};
    float depth = 0;
};

} // namespace lumora
