#pragma once

#include "engine/base/Json.h"

#include <initializer_list>
#include <string>
#include <string_view>
#include <vector>

namespace lumora {

/// JavaScript as a row of words, without comments. It knows no grammar, so nothing in a script can stop it: a text that
/// is not closed ends with its line.
class ScriptTokens {
public:
    /// The script must outlive this.
    explicit ScriptTokens(std::string_view script);

    size_t Count() const { return tokens.size(); }
    /// As it is written, a text with its quotes; empty beyond the last one.
    std::string_view operator[](size_t index) const { return index < tokens.size() ? tokens[index] : ""; }
    /// Letters from the start of the script.
    size_t Position(size_t index) const;
    bool Follow(size_t index, std::initializer_list<std::string_view> words) const;

    bool IsText(size_t index) const;
    /// Between its quotes, as it is written, and with its escapes resolved.
    std::string_view RawText(size_t index) const;
    std::string Text(size_t index) const;

    /// Reads an expression and leaves `index` behind it. Literals, lists and objects become values; all else is its own
    /// source text.
    Json Value(size_t& index, int depth = 0) const;

private:
    size_t EndOfToken(size_t start);
    bool PatternMayFollow() const;
    Json Literal(size_t& index, int depth) const;
    bool EndsExpression(size_t index) const;

    std::string_view script;
    std::vector<std::string_view> tokens;
    /// No text with its apostrophes unescaped ends before this place.
    size_t plainUntil = 0;
};

} // namespace lumora
