#pragma once

#include "skin/reading/SkinFiles.h"

namespace lumora {

/// From a skin's texts to a skin that stands. Workers read the texts; the elements are built in slices of a frame.
class SkinLoader {
public:
    /// It ends with SkinLoadState::MarkSkinLoadSettled, unless another skin, or another tour, comes first.
    static void Load(SkinFiles files);
    /// The skin that is on its way gets no further, and is not settled.
    static void CallOff();

    /// Real seconds of building in one frame.
    static constexpr double frameBudget = 0.030;
};

} // namespace lumora
