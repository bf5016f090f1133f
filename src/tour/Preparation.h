#pragma once

#include "engine/scene/Component.h"

#include <glm/gtc/quaternion.hpp>

namespace lumora {

/// Finds in an opened tour's data which things it will show for the first time in this run, and rehearses them while
/// nobody looks around: behind the splash once the first place is there, or while the view stands still.
class Preparation : public Component {
public:
    void Awake() override;
    void Update() override;

private:
    void ExpectTiles() const;
    bool NobodyLooksAround();

    glm::quat lastView{1, 0, 0, 0};
    double lastMoved = 0;
    /// Whether solid things will stand before the places' pictures, such as models or a headset's controllers.
    bool expectsSolids = false;
};

} // namespace lumora
