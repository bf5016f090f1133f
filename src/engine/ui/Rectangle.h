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
    /// The position follows the object when that was moved directly.
    glm::vec2 Position() const { return position + MovedAside(); }
    glm::vec2 SizeOffset() const { return sizeOffset; }

    Rectangle& SetAnchors(glm::vec2 min, glm::vec2 max);
    Rectangle& SetPivot(glm::vec2 value);
    Rectangle& SetPosition(glm::vec2 value);
    Rectangle& SetSizeOffset(glm::vec2 value);
    /// Moves the rectangle along z; negative is nearer to the viewer.
    Rectangle& SetDepth(float z);

    /// Puts anchor and pivot at the same point of the parent: from 0,0 at the lower left to 1,1 at the upper right.
    Rectangle& Pin(glm::vec2 point, glm::vec2 offset, glm::vec2 size);
    /// Makes the rectangle as large as its parent, less these margins.
    Rectangle& Fill(float left = 0, float bottom = 0, float right = 0, float top = 0);

    glm::vec2 Size() const { return local.size; }
    /// The rectangle's corners as seen from its pivot.
    const Rect& Local() const { return local; }
    /// Lower left, upper left, upper right, lower right.
    std::array<glm::vec3, 4> WorldCorners() const;

    /// Has the layout groups at, above and below this rectangle measure and place again before the next picture.
    void MarkDirty();
    /// Lays out everything below at once.
    void LayOutNow();
    /// Raised after the size has changed, when layout is done.
    Event<> onResized;

private:
    friend class LayoutPass;
    glm::vec2 MovedAside() const { return glm::vec2(GetObject().LocalPosition()) - glm::vec2(placed); }
    void AdoptPlace();
    void Apply();

    glm::vec2 anchorMin{0.5f}, anchorMax{0.5f}, pivot{0.5f}, position{0}, sizeOffset{0};
    Rect local;
    float depth = 0;
    /// Where the rectangle has put its object, and below which parent.
    glm::vec3 placed{0};
    Object* placedBelow = nullptr;
    bool dirty = false, resized = false;
};

} // namespace lumora
