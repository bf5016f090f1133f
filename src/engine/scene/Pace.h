#pragma once

#include "engine/scene/Routine.h"

namespace lumora {

/// Decides how soon the next frame must come: at once while something is going on. When nothing has happened for a
/// moment, frames may come less often, because components and routines then only check their conditions.
class Pace {
public:
    /// Call this when something happens that may continue in the next frame: the user has touched a device, an answer
    /// has come, something has moved.
    static void Stir();
    /// Call this in each frame while something is due in this many seconds.
    static void Expect(double seconds);
    /// The real seconds for which the program may sleep before the next frame, unless there is input.
    static double Rest();
};

/// Waits for the next frame, whenever it comes. Use this in routines that only watch others. NextFrame is for routines
/// with work to do: it makes the next frame come at once.
Wait AnyFrame();

} // namespace lumora
