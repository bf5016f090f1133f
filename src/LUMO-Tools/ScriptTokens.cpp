/*
 * Cuts a script into words, which are views into its text, and reads simple values from them. The
 * constructor goes through the script once, skipping blanks and comments, while `EndOfToken` finds
 * the end of each word and looks at the words stored before it to judge an apostrophe or a slash.
 * Reading behind the last word gives an empty one, so searches need no check of bounds. `Value`
 * and `Literal` call each other to turn nested lists and objects into JSON, moving the caller's
 * index along.
 */
#include "LUMO-Tools/ScriptTokens.h"

#include "engine/base/Texts.h"

#include <nlohmann/json.hpp>

#include <algorithm>
#include <charconv>

namespace lumora {

namespace {

/// Lists and objects that are nested more deeply are not read.
constexpr int deepestValue = 32;

bool IsAmong(char letter, std::string_view letters) { return letters.find(letter) != letters.npos; }
bool IsScriptDigit(char letter) { return letter >= '0' && letter <= '9'; }
// Bytes from 0x80 on count, so a name with UTF-8 letters stays one word.
bool IsWordLetter(char letter) {
    auto byte = static_cast<unsigned char>(letter);
    return byte >= 0x80 || std::isalnum(byte) || letter == '_' || letter == '$';
}

/// The place behind the quote, or the slash, that closes the one at `start`. Only a template text goes on in the next
/// line.
size_t EndOfQuoted(std::string_view script, size_t start) {
    char quote = script[start];
    // Between square brackets in a pattern, a slash is a plain letter: "/[/]/" ends at its last
    // slash.
    bool inClass = false;
    for (size_t i = start + 1; i < script.size(); i++) {
        char letter = script[i];
        if (letter == '\\')
            i += script.substr(i + 1).starts_with("\r\n") ? 2 : 1;
        else if (letter == quote && !inClass)
            return i + 1;
        else if (letter == '\n' && quote != '`')
            return i;
        else if (quote == '/' && (letter == '[' || letter == ']'))
            inClass = letter == '[';
    }
    return script.size();
}

size_t EndOfNumber(std::string_view script, size_t i) {
    // A sign right behind an "e" belongs to the number: "1e-5" is one word, "1-5" is three. The
    // caller starts behind the first letter, so there is a letter at `i - 1`.
    auto isExponentSign = [&] { return IsAmong(script[i], "+-") && IsAmong(script[i - 1], "eE"); };
    while (i < script.size() && (IsWordLetter(script[i]) || script[i] == '.' || isExponentSign())) i++;
    return i;
}

/// Reads an escape such as "xe1" or "u00e1" from the start.
std::optional<char16_t> TakeCodeUnit(std::string_view& rest) {
    size_t digits = rest.starts_with('x') ? 2 : rest.starts_with('u') ? 4 : 0;
    if (digits == 0 || rest.size() <= digits) return {};
    unsigned unit = 0;
    const char* end = rest.data() + 1 + digits;
    // All digits must be valid. For "u00g1" reading stops early, and `rest` stays as it was.
    if (std::from_chars(rest.data() + 1, end, unit, 16).ptr != end) return {};
    rest.remove_prefix(1 + digits);
    return char16_t(unit);
}

} // namespace

ScriptTokens::ScriptTokens(std::string_view script) : script(script) {
    for (size_t i = 0; i < script.size();) {
        std::string_view rest = script.substr(i);
        if (IsAmong(rest[0], " \t\r\n")) {
            i++;
        } else if (rest.starts_with("//")) {
            // Without another newline this is npos, which ends the loop.
            i = script.find('\n', i);
        } else if (rest.starts_with("/*")) {
            i = std::min(script.find("*/", i + 2), script.size()) + 2;
        } else {
            size_t end = EndOfToken(i);
            tokens.push_back(script.substr(i, end - i));
            i = end;
        }
    }
}

size_t ScriptTokens::EndOfToken(size_t start) {
    char first = script[start];
    // With fewer than two words the subtraction wraps to a huge index, where `Follow` finds no
    // match.
    if (first == '\'' && start >= plainUntil && Follow(tokens.size() - 2, {"addTranslations", "("})) {
        // Exports for headsets leave the apostrophes in this one text unescaped.
        size_t lineEnd = std::min(script.find('\n', start), script.size());
        // The last "')" in the line closes the text. For 'it's') with `start` at 0, it is found at
        // 4, counted from behind the opening quote, so the word ends at 0 + 4 + 2 = 6.
        size_t last = script.substr(start + 1, lineEnd - start - 1).rfind("')");
        if (last != script.npos) return start + last + 2;
        plainUntil = lineEnd;
    }
    if (IsAmong(first, "'\"`") || (first == '/' && PatternMayFollow())) return EndOfQuoted(script, start);
    size_t end = start + 1;
    if (IsScriptDigit(first) || (first == '.' && end < script.size() && IsScriptDigit(script[end])))
        return EndOfNumber(script, end);
    // Signs such as "=" and "!" take the "=" behind them along, so a search for the word "=" finds
    // an assignment and not "==".
    if (IsWordLetter(first))
        while (end < script.size() && IsWordLetter(script[end])) end++;
    else if (IsAmong(first, "=!<>"))
        while (end < script.size() && script[end] == '=') end++;
    return end;
}

/// Whether a slash begins a pattern here; otherwise it divides.
bool ScriptTokens::PatternMayFollow() const {
    // Behind a name, a number or ")" a slash divides, as in "a / b"; behind "=" or "(" it begins a
    // pattern.
    return tokens.empty() || tokens.back() == "return" || IsAmong(tokens.back().back(), "(,=:[!&|?{};");
}

size_t ScriptTokens::Position(size_t index) const {
    // This works because each word is a view into `script`; with copies the subtraction would mean
    // nothing.
    return index < tokens.size() ? size_t(tokens[index].data() - script.data()) : script.size();
}

bool ScriptTokens::Follow(size_t index, std::initializer_list<std::string_view> words) const {
    return std::ranges::all_of(words, [&](std::string_view word) { return (*this)[index++] == word; });
}

bool ScriptTokens::IsText(size_t index) const {
    std::string_view token = (*this)[index];
    // A lone quote is its own first and last letter, so the length has to be checked as well.
    return token.size() >= 2 && IsAmong(token[0], "'\"") && token.back() == token[0];
}

std::string_view ScriptTokens::RawText(size_t index) const {
    return IsText(index) ? tokens[index].substr(1, tokens[index].size() - 2) : "";
}

std::string ScriptTokens::Text(size_t index) const {
    constexpr std::string_view named = "nrtbfv", meant = "\n\r\t\b\f\v";
    std::u16string text;
    for (std::string_view rest = RawText(index); !rest.empty();) {
        size_t plain = std::min(rest.find('\\'), rest.size());
        text += ToUtf16(rest.substr(0, plain));
        rest.remove_prefix(std::min(plain + 1, rest.size()));
        if (auto unit = TakeCodeUnit(rest)) {
            text += *unit;
        } else if (!rest.empty() && IsAmong(rest[0], "nrtbfv\\")) {
            // A doubled backslash is taken whole, or its second half would begin another escape.
            // Before other letters the backslash is dropped and the letter stays, so "\'" becomes
            // "'".
            text += rest[0] == '\\' ? u'\\' : char16_t(meant[named.find(rest[0])]);
            rest.remove_prefix(1);
        }
    }
    return FromUtf16(text);
}

bool ScriptTokens::EndsExpression(size_t index) const {
    return index >= tokens.size() || IsAmong(tokens[index][0], ",;)]}");
}

Json ScriptTokens::Value(size_t& index, int depth) const {
    if (EndsExpression(index)) return {};
    size_t start = index;
    Json value = Literal(index, depth);
    // A word behind the value can only begin the next statement.
    if (index > start && (EndsExpression(index) || IsWordLetter(tokens[index][0]))) return value;

    // Reached when there was no literal or when more follows it. In "1 + f(x, y), z" the literal 1
    // is read first, then the loop runs on to the comma outside the brackets, and the result is
    // the text "1 + f(x, y)".
    for (int open = 0; index < tokens.size() && (open > 0 || !EndsExpression(index)); index++)
        open += IsAmong(tokens[index][0], "([{") - IsAmong(tokens[index][0], ")]}");
    return std::string(Trim(script.substr(Position(start), Position(index) - Position(start))));
}

/// Leaves `index` where it is when there is no literal.
Json ScriptTokens::Literal(size_t& index, int depth) const {
    std::string_view token = tokens[index];
    if (IsText(index)) return Text(index++);
    if (token == "true" || token == "false" || token == "null") return Json::parse(tokens[index++]);
    bool negative = token == "-";
    // `negative` counts as 0 or 1 here, to look and step past the sign.
    if (auto number = ReadNumber((*this)[index + negative])) {
        index += 1 + negative;
        return negative ? -*number : *number;
    }
    if ((token != "[" && token != "{") || depth >= deepestValue) return {};

    Json value = token == "[" ? Json::array() : Json::object();
    do {
        // Steps over the opening bracket or the comma. An empty place adds nothing, so a comma at
        // the end does no harm and "[1,,2]" gives two values.
        if (EndsExpression(++index)) continue;
        // A member without a colon, such as a method, is read to get past it and then dropped.
        if (value.is_array() || (*this)[index + 1] != ":") {
            Json item = Value(index, depth + 1);
            if (value.is_array()) value.push_back(std::move(item));
            continue;
        }
        std::string key = IsText(index) ? Text(index) : std::string(tokens[index]);
        value[key] = Value(index += 2, depth + 1);
    } while ((*this)[index] == ",");
    // Steps over the closing bracket, unless the script ended before it.
    if (index < tokens.size()) index++;
    return value;
}

} // namespace lumora
