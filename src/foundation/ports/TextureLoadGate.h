#pragma once

namespace lumora {

/// Spreads texture uploads over frames, so that a node with many tiles never stalls one.
class TextureLoadGate {
public:
    /// Takes one of this frame's uploads; false when they are spent: ask again next frame.
    static bool TryAcquire(bool multiRes = false);
    /// The same while the view is black and nothing can be seen to stutter: as many as fit into a part of the frame.
    static bool TryAcquireUnseen();

    /// At least one is granted in each frame. Tiles of several resolutions are small and come in large numbers.
    static inline int singleResBudgetPerFrame = 1, multiResBudgetPerFrame = 4;
};

} // namespace lumora
