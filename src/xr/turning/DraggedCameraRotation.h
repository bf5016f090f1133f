#pragma once

#include "xr/turning/BasicCameraRotation.h"

#include <optional>

namespace lumora {

/// Turns the view as if the panorama were held in the hand: the held point follows the pointer at any zoom, and the
/// view glides on a little after it is let go.
class DraggedCameraRotation : public BasicCameraRotation {
protected:
    /// The place on the screen where the panorama is held; none: it is not held. Call this each frame.
    void Follow(std::optional<glm::vec2> hand);
    /// Stops the view at once.
    void Stop();
    /// On: the view turns towards the pointer's movement, instead of being dragged.
    bool reversed = false;

private:
    glm::vec2 FollowTo(glm::vec2 from, glm::vec2 to);
    /// The turn that takes the point at one place of the screen along to another place.
    glm::vec2 TurnBetween(glm::vec2 from, glm::vec2 to) const;

    std::optional<glm::vec2> last;
    /// In degrees a second.
    glm::vec2 speed{0};
};

} // namespace lumora
