#pragma once

#include "engine/base/Maths.h"
#include "engine/graphics/Texture.h"

#include <cstdint>

typedef struct _PangoFont PangoFont;

namespace lumora {

/// The letters' pictures, drawn when first needed and shared by all texts.
class GlyphAtlas {
public:
    /// Distance fields hold 128 at the letter's edge; the range is how many texels lie between 0 and 255.
    static constexpr float fieldRange = 12;
    static constexpr int fieldSize = 48, pageSize = 2048;

    struct Glyph {
        /// Around the letter's origin, for a text size of 1; y up.
        Rect place;
        /// The letter's part of the page, 0 to 1; empty for a space.
        Rect texture;
        int page = -1;
        /// Whether the picture has colours of its own, such as an emoji's; otherwise it is a distance field.
        bool coloured = false;
        /// See GlyphQuad.
        glm::vec4 fit{0};
    };
    static const Glyph& Find(PangoFont* font, uint32_t glyph);

    /// Sends new letters to the card; called before drawing.
    static const TexturePtr& Page(int page);
    static int PageCount();

private:
    struct State;
    static State& Get();
};

} // namespace lumora
