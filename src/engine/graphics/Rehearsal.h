#pragma once

#include "engine/scene/Object.h"

#include <functional>
#include <string>

namespace lumora {

/// Draws things before they are needed, where nobody sees them. The driver of a graphics card makes a program of its
/// own when something is first drawn, and the frame waits for that: without a card, up to a quarter of a second.
class Rehearsal {
public:
    /// Things of this kind will be seen. `place` adds one to an object that is never shown, two metres before the main
    /// camera, or draws by itself. Each kind is rehearsed once in a run. What was expected last comes first: it is
    /// usually seen sooner.
    static void Expect(const std::string& kind, std::function<void(Object& stage)> place);
    /// Whether there is something left to rehearse.
    static bool Waits();
    /// Rehearses one kind. Call this when nobody minds a long frame.
    static void Next();
    /// On: things are also drawn as for a headset's eyes, whose pictures may have another format than the display.
    static inline bool forEyes = false;
};

} // namespace lumora
