#pragma once

#include "engine/base/Maths.h"

namespace lumora {

/// Where the viewer stands, and how far away things are shown. In metres.
struct ViewDistances {
    static inline const glm::vec3 menuPosition{2000, 0, 0}, tourPosition{0, 0, 0}, isolatedPosition{0, 2000, 0};
    /// The viewer's place for a film all around: so far away that nothing of the node is drawn.
    static inline const glm::vec3 surroundedPosition{4000, 0, 0};
    /// The viewer's place behind a black view while a node loads.
    static inline const glm::vec3 voidPosition{1000, 0, 0};
    /// The size of an interface unit in a headset, for each metre of distance.
    static constexpr float headsetUnit = 0.00133f;

    static inline float panoImageDistance = 400, hotspotTargetDistance = 9, polyHotspotTargetDistance = 10;
    static inline float audioTargetDistance = 1, questionTargetDistance = 2;
    static inline float mediaOverlayDistance = 100, mediaTargetDistance = 2;
    static inline float panoControlAngle = 20;
    static inline float defaultReticleDistance = 3;
};

} // namespace lumora
