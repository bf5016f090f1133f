#pragma once

#include "engine/base/Event.h"

namespace lumora {

/// What is heard when something is pointed at and pressed. Whoever has the sounds listens and plays them.
struct ButtonSounds {
    /// With the program's own sounds, or with the tour's.
    static inline Event<bool /*own*/> onHover, onClick;
};

} // namespace lumora
