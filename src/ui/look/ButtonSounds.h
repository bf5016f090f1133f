#pragma once

#include "engine/base/Event.h"

namespace lumora {

/// The sounds of a control that is pointed at and pressed. Classes that have the sounds listen to these events and play
/// them.
struct ButtonSounds {
    /// True for the program's own sounds, false for the tour's.
    static inline Event<bool /*own*/> onHover, onClick;
    /// Raised when a message appears.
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
