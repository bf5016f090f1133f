#pragma once

#include "engine/scene/Object.h"
#include "foundation/values/Record.h"

#include <string>
#include <vector>

namespace lumora {

/// The flares, confetti and weather of a node, which end with it.
class EffectsManager {
public:
    /// `nodes` is a node set: one node, or the left eye's and the right eye's.
    static void CreateLensFlares(const std::vector<std::string>& nodes);
    /// Makes a flare or a burst of confetti, placed relative to its parent: also for the menu and the splash.
    static Object& CreateFlare(const Record& record, std::string name, Object& parent);
    /// Starts the effects that the node's tags and the preferences ask for.
    static void ActivateEffects();
};

} // namespace lumora
