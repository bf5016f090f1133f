#pragma once

#include "engine/base/Event.h"
#include "engine/scene/Object.h"

#include <array>

namespace lumora {

/// The place of an interface object within its parent's rectangle. Its size is the parent's times (anchorMax -
/// anchorMin) plus the size offset; its pivot stands at `position` from the anchors' own pivot point. Changes hold at
/// once, for everything that is anchored below too; only what layout groups place waits for the end of the frame.
class Rectangle final : public Component {
public:
    /// A new interface object with a rectangle of this size in the middle of its parent.
    static Rectangle& Create(std::string name, Object& parent, glm::vec2 size = {0, 0});
    static Rectangle& Create(std::string name, Rectangle& parent, glm::vec2 size = {0, 0}) {
        return Create(std::move(name), parent.GetObject(), size);
    }

    void OnEnable() override;
    void OnDisable() override;
    void OnChildrenChanged() override;

    glm::vec2 AnchorMin() const { return anchorMin; }
    glm::vec2 AnchorMax() const { return anchorMax; }
    glm::vec2 Pivot() const { return pivot; }
    /// Follows the object when that was moved by itself.
    glm::vec2 Position() const { return position + MovedAside(); }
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

    glm::vec2 Size() const { return local.size; }
    /// Its corners around its own pivot.
    const Rect& Local() const { return local; }
    /// Lower left, upper left, upper right, lower right.
    std::array<glm::vec3, 4> WorldCorners() const;

    /// Layout groups at, above and below measure and place again before the next picture.
    void MarkDirty();
    /// Lays out everything below now.
    void LayOutNow();
    /// After its size has changed, when layout is done.
    Event<> onResized;

private:
    friend class LayoutPass;
    glm::vec2 MovedAside() const { return glm::vec2(GetObject().LocalPosition()) - glm::vec2(placed); }
    void AdoptPlace();
    void Apply();

    glm::vec2 anchorMin{0.5f}, anchorMax{0.5f}, pivot{0.5f}, position{0}, sizeOffset{0};
    Rect local;
    float depth = 0;
    /// Where this put its object, and below whom.
    glm::vec3 placed{0};
    Object* placedBelow = nullptr;
    bool dirty = false, resized = false;
};

} // namespace lumora
