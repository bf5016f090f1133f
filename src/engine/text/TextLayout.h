#pragma once

#include "engine/base/Maths.h"

#include <string>
#include <string_view>
#include <vector>

namespace lumora {

enum class FontWeight { Light = 300, Regular = 400, Medium = 500, Bold = 700 };
/// In scripts that run from right to left, Left and Right change places.
enum class AlignX { Left, Centre, Right, Justified };
enum class AlignY { Top, Middle, Bottom };

struct TextStyle {
    /// A family known to the fonts of the program; what it lacks comes from Noto Sans.
    std::string font = "Clear Sans";
    float size = 18;
    FontWeight weight = FontWeight::Regular;
    /// The distance from one line to the next, for letters of `size`; 0: the font's own.
    float lineHeight = 0;
    float letterSpacing = 0;
    Colour colour{1};
    AlignX align = AlignX::Left;
    bool wrap = true;
    /// Whether a word that is too long for a line stands out of the text. Otherwise it goes on in the next line.
    bool wholeWords = false;
    /// Lines after these are cut, the last one ends in "…"; 0: no limit. A single line reads on over line breaks.
    int maxLines = 0;
    /// Whether `<b> <i> <u> <s> <sub> <sup> <size=> <color=> <align=> <link=>` and `<br>` are tags or plain text.
    bool tags = true;

    bool operator==(const TextStyle&) const = default;
};

/// A letter's picture, in the text's units: x to the right, y up, the origin at the upper left.
struct GlyphQuad {
    Rect place;
    /// The picture's part of the atlas page, 0 to 1.
    Rect texture;
    int page = 0;
    Colour colour{1};
    /// Whether the picture has colours of its own, such as an emoji's; otherwise it is a distance field.
    bool coloured = false;
    /// The height of the line on which the letter stands.
    float baseline = 0;
    /// Heights above the line that have to meet the pixels of a screen: the letter's own lower and upper end, the
    /// height of its kind (small, capital, tall), and that of small round letters. 0: not known.
    glm::vec4 fit{0};
};

/// A text set in lines, in every script. Making one costs about 1 ms for 2,700 letters.
class TextLayout {
public:
    /// Width 0: as wide as its longest line. Only whole words can be wider than given.
    TextLayout(std::string_view text, const TextStyle& style, float width = 0);

    const std::vector<GlyphQuad>& Glyphs() const { return glyphs; }
    /// Under- and strikethrough lines.
    struct Stroke {
        Rect place;
        Colour colour;
    };
    const std::vector<Stroke>& Strokes() const { return strokes; }
    glm::vec2 Size() const { return size; }
    int LineCount() const { return int(lines.size()); }

    /// The id of the link at a point; empty where there is none.
    std::string LinkAt(glm::vec2 point) const;
    /// Places count bytes of the text without its tags.
    size_t IndexAt(glm::vec2 point) const;
    /// Where the caret stands before this place: 0 wide, a line high.
    Rect CaretAt(size_t index) const;
    /// What the letters from one place to another cover: a box in each line, several where both directions meet.
    std::vector<Rect> BoxesOf(size_t start, size_t end) const;
    const std::string& PlainText() const { return plain; }

private:
    friend class TextSetter;
    struct Link {
        std::string id;
        Rect place;
    };
    /// A place between letters, where a caret can stand: `x` before the letter, `end` after it.
    struct Letter {
        size_t index;
        float x, end;
    };
    struct Line {
        size_t start, end;
        float top, height, baseline;
        float startX, endX;
        size_t firstLetter, letterCount;
    };
    std::vector<GlyphQuad> glyphs;
    std::vector<Stroke> strokes;
    std::vector<Link> links;
    std::vector<Letter> letters;
    std::vector<Line> lines;
    std::string plain;
    glm::vec2 size{0};
};

} // namespace lumora
