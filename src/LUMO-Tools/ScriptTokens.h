#pragma once

#include "engine/base/Json.h"

#include <initializer_list>
#include <string>
#include <string_view>
#include <vector>

namespace lumora {

/// JavaScript as a row of words, without comments. The class knows no grammar, so nothing in a script can stop it: a
/// text that is not closed ends with its line.
class ScriptTokens {
public:
    /// The script must outlive this object.
    explicit ScriptTokens(std::string_view script);

    size_t Count() const { return tokens.size(); }
    /// The word as it is written, a text with its quotes; empty behind the last word.
    std::string_view operator[](size_t index) const { return index < tokens.size() ? tokens[index] : ""; }
    /// The word's place in the script, in letters from the start.
    size_t Position(size_t index) const;
    bool Follow(size_t index, std::initializer_list<std::string_view> words) const;

    bool IsText(size_t index) const;
    /// A text without its quotes: as it is written, and with its escapes resolved.
    std::string_view RawText(size_t index) const;
    std::string Text(size_t index) const;

    /// Reads an expression and leaves `index` behind it. Literals, lists and objects become values; anything else
    /// becomes its own source text.
    Json Value(size_t& index, int depth = 0) const;

private:
    size_t EndOfToken(size_t start);
    bool PatternMayFollow() const;
    Json Literal(size_t& index, int depth) const;
    bool EndsExpression(size_t index) const;

    std::string_view script;
    std::vector<std::string_view> tokens;
    /// The end of a text with unescaped apostrophes was searched in vain up to this place: no need to search again.
    size_t plainUntil = 0;
};

} // namespace lumora
