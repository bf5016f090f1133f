#pragma once

#include "engine/text/TextLayout.h"

#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace lumora {

/// "rgb(255, 128, 0)", "rgba(255, 128, 0, 0.5)".
std::optional<Colour> ReadColourFunction(std::string_view text);

/// A text without its tags, and what they say. A closing tag ends the nearest open one of its name; what is never
/// closed holds to the end.
struct TaggedText {
    enum class Tag { Bold, Italic, Underline, Strike, Sub, Sup, Size, Colour, Align, Link };
    struct Span {
        Tag tag = Tag::Bold;
        size_t start = 0, end = 0;
        float size = 1; ///< times the text's own size
        Colour colour{1};
        AlignX align = AlignX::Left;
        std::string link;
        bool Holds(size_t index) const { return index >= start && index < end; }
    };
    std::string plain;
    /// In the order of their starts, so that the last one that holds a letter is the innermost.
    std::vector<Span> spans;

    TaggedText(std::string_view text, const TextStyle& style);

    /// The innermost span of this kind around a letter; null where there is none.
    const Span* Innermost(Tag tag, size_t index) const;

private:
    bool ReadTag(std::string_view text, size_t& at, const TextStyle& style);
    bool Open(std::string_view name, std::string_view value, const TextStyle& style);
    bool Close(std::string_view name);
};

} // namespace lumora
