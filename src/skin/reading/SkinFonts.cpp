#include "skin/reading/SkinFonts.h"

#include "engine/base/Texts.h"
#include "foundation/edition/Customization.h"

#include <algorithm>

namespace lumora {

int SkinFonts::WeightNamed(std::string_view name) {
    if (name == "lighter") return 300;
    if (name == "bold") return 700;
    if (name == "bolder") return 900;
    return std::clamp(ReadInteger(name).value_or(400), 100, 900);
}

float SkinFonts::Size(float authored) {
    const AppFonts& fonts = Customization::Get().appFonts;
    return authored > 0 ? authored * fonts.fontSizeMultiplier : fonts.defaultFontSize;
}

void SkinFonts::Apply(TextStyle& style, int weight) {
    const AppFonts& fonts = Customization::Get().appFonts;
    style.weight = weight >= 600   ? FontWeight::Bold
                   : weight >= 500 ? FontWeight::Medium
                   : weight >= 400 ? FontWeight::Regular
                                   : FontWeight::Light;
    const std::string& family = weight >= 800   ? fonts.bolderFont
                                : weight >= 600 ? fonts.boldFont
                                : weight >= 400 ? fonts.defaultFont
                                                : fonts.lighterFont;
    if (!family.empty() || !fonts.defaultFont.empty()) style.font = family.empty() ? fonts.defaultFont : family;
    style.letterSpacing = fonts.fontCharSpacing;
}

} // namespace lumora
