#pragma once

#include "skin/reading/SkinFiles.h"

namespace lumora {

/// Loads a skin from its texts. Workers read the texts; the elements are built in parts of several frames.
class SkinLoader {
public:
    /// The loading ends with SkinLoadState::MarkSkinLoadSettled, unless another skin or tour comes first.
    static void Load(SkinFiles files);
    /// Stops loading a skin, without marking it as settled.
    static void CallOff();

    /// How many real seconds of a frame are used for building.
    static constexpr double frameBudget = 0.030;
};

} // namespace lumora
