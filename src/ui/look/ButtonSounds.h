#pragma once

#include "engine/base/Event.h"

namespace lumora {

/// What is heard when a control is pointed at and pressed. Whoever has the sounds listens and plays them.
struct ButtonSounds {
    /// With the program's own sounds, or with the tour's.
    static inline Event<bool /*own*/> onHover, onClick;
    /// A message has come up.
    static inline Event<> onMessage;

    bool useClickSound = true, useHoverSound = true;
    /// The program's own sounds instead of the tour's.
    bool useGlobalSound = false;

    void Hover() const {
        if (useHoverSound) onHover(useGlobalSound);
    }
    void Click() const {
        if (useClickSound) onClick(useGlobalSound);
    }
};

} // namespace lumora
