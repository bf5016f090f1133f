#pragma once

#include "engine/ui/CanvasPainter.h"

#include <string>
#include <vector>

namespace lumora {

class Label;
class SkinElement;

/// The skin's properties for a text or an input field, and for its letters.
struct ElementText {
    ElementText() = default;
    explicit ElementText(const SkinElement& element);
    /// Gives the label these letters and this alignment.
    void Dress(Label& label) const;

    /// The text as it is shown, and before it was translated and filled in.
    std::string text, default_text;
    Colour textcolor{0, 0, 0, 1}, default_textcolor{0, 0, 0, 1};
    /// In pixels, after the edition's changes.
    float fontsize = 0;
    /// From 100 to 900.
    int fontweight = 400;
    AlignX textalign = AlignX::Left;
    AlignY textalignvert = AlignY::Top;
    bool wordwrap = false, autosize = false, scrollbar = false, elide = false, textexecute = false;
    /// Off in fields and in what scrolls: they hide what stands out of them.
    bool wholeWords = false;
    /// The text's own shadows, or those of the elements around it.
    std::vector<TextShadow> shadows;
    /// What every text has on each side, beside what its author gave it.
    static constexpr float ownPadding = 5;
    float paddingLeft = 0, paddingRight = 0, paddingTop = 0, paddingBottom = 0;
};

} // namespace lumora
