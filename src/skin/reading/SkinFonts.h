#pragma once

#include "engine/text/TextLayout.h"

#include <string_view>

namespace lumora {

/// The letters of a skin's texts, as the edition wants them.
class SkinFonts {
public:
    /// From 100 to 900, for a style sheet's word or number.
    static int WeightNamed(std::string_view name);
    /// Pixels for the size that the author gave; 0 is the edition's usual one.
    static float Size(float authored);
    /// Sets family, weight and spacing.
    static void Apply(TextStyle& style, int weight);
};

} // namespace lumora
