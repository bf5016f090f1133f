/*
 * Finds bracketed spans in free text, escapes line feeds inside quoted strings and reads pairs of
 * numbers. The first two share one small quote tracker, so both treat quotes and backslashes
 * alike.
 */
#include "LUMO-Tools/TextSpans.h"

#include "engine/base/Log.h"
#include "engine/base/Texts.h"

#include <utility>

namespace lumora {

namespace {

/// Follows a text letter by letter.
struct QuoteWatch {
    bool IsQuoted(char letter) {
        // The letter after a backslash can't end the string: in "a\"b" the middle quote leaves
        // `inside` on.
        if (std::exchange(escaped, false)) return inside;
        escaped = inside && letter == '\\';
        if (letter == '"') inside = !inside;
        return inside;
    }
    bool inside = false, escaped = false;
};

} // namespace

std::vector<std::string> GetTextInBalancedChars(std::string_view text, char open, char close) {
    std::vector<std::string> spans;
    QuoteWatch quotes;
    size_t depth = 0, start = 0;
    for (size_t i = 0; i < text.size(); i++) {
        // In the words around the spans, a double quote may be an inch mark.
        if (depth > 0 && quotes.IsQuoted(text[i])) continue;
        if (text[i] == open && depth++ == 0) start = i;
        // Inner brackets only change the depth: "{a{b}}" is one span, while "{a{b}" yields none,
        // as its depth ends at 1.
        if (text[i] == close && depth > 0 && --depth == 0) spans.emplace_back(text.substr(start, i + 1 - start));
    }
    if (depth > 0) Log::Warning("[GetTextInBalancedChars] A {} is not closed", open);
    return spans;
}

std::string ReplaceNewlinesInQuotes(std::string_view text) {
    std::string result;
    QuoteWatch quotes;
    for (char letter : text) result += quotes.IsQuoted(letter) && letter == '\n' ? "\\n" : std::string(1, letter);
    return result;
}

glm::vec2 ParseVector2(std::string_view text) {
    // A text of nothing but brackets becomes empty here: the minimum keeps the start within the
    // text, and npos + 1 is 0.
    std::string_view inner = text.substr(std::min(text.find_first_not_of("()"), text.size()));
    auto parts = Split(inner.substr(0, inner.find_last_not_of("()") + 1), ",");
    if (parts.size() == 2)
        if (auto x = ReadNumber(parts[0]), y = ReadNumber(parts[1]); x && y) return {*x, *y};
    Log::Warning("[ParseVector2] No pair of numbers: {}", text);
    return {0, 0};
}

} // namespace lumora
