#include "learning/quiz/questions/AuthoredQuotes.h"

#include "engine/base/Texts.h"

namespace lumora {

namespace {

constexpr std::u32string_view quotes = U"\"\u201C\u201D\u201E", apostrophes = U"'\u2018\u2019",
                              blanks = U" \t\r\n\u00A0\u202F\u2009\u200B\uFEFF";

bool IsOneOf(char32_t letter, std::u32string_view letters) { return letters.find(letter) != letters.npos; }

/// Goes through JSON letter by letter.
class QuoteReading {
public:
    explicit QuoteReading(std::string_view json) : text(ToUtf32(json)) {}

    std::string Rewrite() {
        for (at = 0; at < text.size(); at++) opener ? Within() : Between();
        return FromUtf32(written);
    }

private:
    void Between() {
        char32_t letter = text[at];
        if (IsOneOf(letter, quotes)) {
            opener = letter;
            isName = before != U':';
            letter = U'"';
        } else if (IsOneOf(letter, blanks)) {
            if (letter > 127) letter = U' ';
        } else {
            before = letter;
        }
        written += letter;
    }

    void Within() {
        char32_t letter = text[at];
        if (letter == U'\\' && at + 1 < text.size()) {
            char32_t meant = text[++at];
            // A curled quote behind a backslash needs none.
            if (meant == U'"' || meant < 128) written += letter;
            written += meant;
        } else if (IsOneOf(letter, quotes) && Ends()) {
            opener = 0;
            before = letter;
            written += U'"';
        } else {
            if (letter == U'"') written += U'\\';
            written += letter;
        }
    }

    /// Whether this quote ends its text. One that began with a curled quote may have others within.
    bool Ends() const {
        if (isName) return true;
        if (opener == U'"') return text[at] == U'"';
        size_t next = SkipBlanks(at + 1);
        if (next == text.size() || IsOneOf(text[next], U"}]")) return true;
        return text[next] == U',' && IsName(SkipBlanks(next + 1));
    }

    /// Whether the next member begins here: a name in quotes, and a colon.
    bool IsName(size_t start) const {
        if (start == text.size() || !IsOneOf(text[start], quotes)) return false;
        size_t end = text.find_first_of(quotes, start + 1);
        if (end == text.npos) return false;
        size_t next = SkipBlanks(end + 1);
        return next < text.size() && text[next] == U':';
    }

    size_t SkipBlanks(size_t from) const { return std::min(text.find_first_not_of(blanks, from), text.size()); }

    std::u32string text, written;
    size_t at = 0;
    /// The quote with which the present text has begun; 0 between texts.
    char32_t opener = 0;
    /// The last letter between texts.
    char32_t before = 0;
    bool isName = false;
};

} // namespace

std::string WithPlainQuotesAround(std::string_view json) { return QuoteReading(json).Rewrite(); }

static std::string Plain(std::string_view text, char32_t plain, std::u32string_view letters) {
    std::u32string changed = ToUtf32(text);
    for (char32_t& letter : changed)
        if (IsOneOf(letter, letters)) letter = plain;
    return FromUtf32(changed);
}

std::string WithPlainApostrophes(std::string_view text) { return Plain(text, U'\'', apostrophes); }
std::string WithPlainQuotes(std::string_view text) { return Plain(WithPlainApostrophes(text), U'"', quotes); }

} // namespace lumora
