/*
 * Lets a key act when it goes down, again after half a second, then at most every 0.04 seconds
 * while held.
 */
#include "engine/ui/KeyRepeat.h"

#include "engine/base/Clock.h"

namespace lumora {

bool KeyRepeat::Acts(Key key) {
    constexpr double firstWait = 0.5, laterWaits = 0.04;
    double now = Time::UnscaledNow();
    bool down = Input::Down(key);
    if (!down && (latest != key || !Input::Held(key) || now < next)) return false;
    latest = key;
    next = now + (down ? firstWait : laterWaits);
    return true;
}

} // namespace lumora
