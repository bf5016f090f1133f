#pragma once

namespace lumora {

/// Spreads texture uploads over frames, so that a node with many tiles never stalls one.
class TextureLoadGate {
public:
    /// Takes one of this frame's uploads; false when all are used up: ask again next frame.
    static bool TryAcquire(bool multiRes = false);
    /// For a black view, where no stutter can be seen: grants as many uploads as fit into a part of the frame.
    static bool TryAcquireUnseen();

    /// At least one upload is granted in each frame. Tiles of several resolutions are small and many.
    static inline int singleResBudgetPerFrame = 1, multiResBudgetPerFrame = 4;
};

} // namespace lumora
