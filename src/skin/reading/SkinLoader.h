#pragma once

#include "engine/scene/Object.h"
#include "skin/reading/SkinFiles.h"

#include <pugixml.hpp>

namespace lumora {

/// From a skin's texts to a skin that stands. Workers read the texts; the elements are built in slices of a frame.
class SkinLoader : public Component {
public:
    /// It ends with SkinLoadState::MarkSkinLoadSettled, unless another skin, or another tour, comes first.
    static void Load(SkinFiles files);

    /// Real seconds of building in one frame.
    static constexpr double frameBudget = 0.030;
};

} // namespace lumora
