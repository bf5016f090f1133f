#pragma once

#include "engine/base/Maths.h"
#include "engine/graphics/Texture.h"

#include <memory>
#include <string>
#include <string_view>
#include <vector>

namespace lumora {

enum class FontWeight { Light = 300, Regular = 400, Medium = 500, Bold = 700 };
enum class AlignX { Left, Centre, Right, Justified };
enum class AlignY { Top, Middle, Bottom };

struct TextStyle {
    /// A family known to the fonts of the program; what it lacks comes from Noto Sans.
    std::string font = "Clear Sans";
    float size = 18;
    FontWeight weight = FontWeight::Regular;
    /// From one line to the next; 0: the font's own.
    float lineHeight = 0;
    float letterSpacing = 0;
    Colour colour{1};
    AlignX align = AlignX::Left;
    bool wrap = true;
    /// Lines after these are cut, the last one ends in "…"; 0: no limit.
    int maxLines = 0;
    /// Whether `<b> <i> <u> <s> <sub> <sup> <size=> <color=> <align=> <link=>` and `<br>` are tags or plain text.
    bool tags = true;
};

/// One letter's picture, in the text's units: x to the right, y up, the origin at the upper left.
struct GlyphQuad {
    Rect place;
    /// Its part of the page, 0 to 1.
    Rect texture;
    int page = 0;
    Colour colour{1};
    /// A picture of its own colours, such as an emoji; else a distance field.
    bool coloured = false;
};

/// A text set in lines, in every script. Making one costs about 1 ms for 2,700 letters.
class TextLayout {
public:
    /// Width 0: as wide as its longest line.
    TextLayout(std::string_view text, const TextStyle& style, float width = 0);

    const std::vector<GlyphQuad>& Glyphs() const { return glyphs; }
    /// Under- and strikethrough lines.
    struct Stroke {
        Rect place;
        Colour colour;
    };
    const std::vector<Stroke>& Strokes() const { return strokes; }
    glm::vec2 Size() const { return size; }
    int LineCount() const { return lineCount; }

    /// The id of the link at a point; empty where there is none.
    std::string LinkAt(glm::vec2 point) const;
    /// Places count bytes of the text without its tags.
    size_t IndexAt(glm::vec2 point) const;
    /// Where the caret stands before this place: 0 wide, a line high.
    Rect CaretAt(size_t index) const;
    const std::string& PlainText() const { return plain; }

private:
    struct Link {
        std::string id;
        Rect place;
    };
    struct Letter {
        size_t index;
        Rect place;
        bool rightToLeft;
    };
    std::vector<GlyphQuad> glyphs;
    std::vector<Stroke> strokes;
    std::vector<Link> links;
    std::vector<Letter> letters;
    std::string plain;
    glm::vec2 size{0};
    int lineCount = 0;
};

/// The letters' pictures, drawn when first needed and shared by all texts.
class GlyphAtlas {
public:
    /// Distance fields hold 128 at the letter's edge; the range is how many texels lie between 0 and 255.
    static constexpr float fieldRange = 12;
    static constexpr float fieldSize = 48;
    /// Sends new letters to the card; called before drawing.
    static const TexturePtr& Page(int page);
    static int PageCount();
    static void Clear();
};

/// Makes fonts known beside those of the system: the icon font, an edition's own.
void AddFont(const std::string& file);
/// Only the program's own fonts, so that pictures are the same on every machine.
void UseOnlyOwnFonts();

} // namespace lumora
