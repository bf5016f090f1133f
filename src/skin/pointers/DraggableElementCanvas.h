#pragma once

#include "engine/base/Event.h"
#include "engine/scene/Object.h"

namespace lumora {

class FollowWithInterval;
class SkinElement;

/// A separate canvas around an element. After a drag, the element stays in its place around the viewer until another
/// node opens, whatever its former canvas does.
class DraggableElementCanvas : public Component {
public:
    static void Wrap(SkinElement& element, FollowWithInterval& parentFollow);
    void LateUpdate() override;

    /// By pitch and yaw in the world, by pixels on the screen.
    void Drag(glm::vec2 turn, glm::vec2 pixels);

private:
    void TakeHold(const Object& head);
    void ApplyBeforeRenderPose();

    Ref<SkinElement> element;
    Ref<FollowWithInterval> parentFollow;
    /// The element's direction from the viewer: pitch and yaw.
    glm::vec2 direction{0};
    /// The canvas's pose as seen by a viewer who looks in that direction.
    glm::vec3 seenPosition{0};
    glm::quat seenRotation{1, 0, 0, 0};
    bool hasBeenDragged = false;
    Subscription beforeRender;
};

} // namespace lumora
