#pragma once

#include "engine/scene/Routine.h"

namespace lumora {

/// How soon the next frame has to come. At once while something is under way; when nothing has happened for a moment,
/// only what components and routines ask again and again is left to do, and that has time.
class Pace {
public:
    /// Something happens that may go on in the next frame: a device was touched, an answer came, something moved.
    static void Stir();
    /// Something is due in so many seconds. Said again in each frame until then.
    static void Expect(double seconds);
    /// Real seconds that the program may sleep before the next frame, unless something comes in.
    static double Rest();
};

/// The next frame, whenever that comes: for a routine that only follows what others do. After NextFrame, which has work
/// left, it comes at once.
Wait AnyFrame();

} // namespace lumora
