#pragma once

#include "engine/text/TextLayout.h"

#include <array>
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
        int depth = 0; ///< how many of its kind lie around it
    };
    std::string plain;
    /// In the order of their starts.
    std::vector<Span> spans;

    TaggedText(std::string_view text, const TextStyle& style);

    /// The innermost span of this kind around a letter; null where there is none.
    const Span* Innermost(Tag tag, size_t index) const;

private:
    bool ReadTag(std::string_view text, size_t& at, const TextStyle& style);
    bool Open(std::string_view name, std::string_view value, const TextStyle& style);
    bool Close(std::string_view name);

    /// What is known of one kind of tag; spans by their numbers.
    struct Kind {
        std::vector<int> open;
        /// The innermost span from this place on; -1: none.
        struct Change {
            size_t place;
            int span;
        };
        std::vector<Change> changes;
        void Changed(size_t place) { changes.push_back({place, open.empty() ? -1 : open.back()}); }
    };
    std::array<Kind, size_t(Tag::Link) + 1> kinds;
};

} // namespace lumora
