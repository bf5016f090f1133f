#pragma once

namespace lumora {

/// Carries the effect of a rectangle that covers the whole view across all canvases.
class FaderOverlay {
public:
    /// When the skin is built. Does nothing unless the edition wants it. It ends with the skin's elements.
    static void DetectFaderElements();
};

} // namespace lumora
