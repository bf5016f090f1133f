#pragma once

#include "xr/turning/BasicCameraRotation.h"

#include <optional>

namespace lumora {

/// Turns the view as if the panorama were held in the hand: the point that was taken stays under the pointer at any
/// zoom, and the view glides on a little when it is let go.
class DraggedCameraRotation : public BasicCameraRotation {
protected:
    /// Where on the screen the panorama is held; none: nowhere. To be called each frame.
    void Follow(std::optional<glm::vec2> hand);
    /// Stands still at once.
    void Stop();
    /// Turns the other way: the view goes where the pointer goes.
    bool reversed = false;

private:
    /// The turn that brings what is seen at one place of the screen to another one.
    glm::vec2 TurnBetween(glm::vec2 from, glm::vec2 to) const;

    std::optional<glm::vec2> last;
    /// Degrees a second.
    glm::vec2 speed{0};
};

} // namespace lumora
