/*
 * Reads and writes numbers, compares and cuts texts, and converts between UTF-8, UTF-16 and
 * UTF-32, without depending on the system's locale for numbers. Work on whole letters goes through
 * NextLetter, which decodes one letter and moves the position on, and AppendLetter, which encodes
 * one; both turn what is invalid into U+FFFD. The ASCII helpers compare single bytes instead,
 * which is sound in UTF-8 because bytes below 0x80 never occur inside a longer letter. The
 * functions share no changing state, so they need no order of calls.
 */
#include "engine/base/Texts.h"

#include <fmt/ranges.h>
#include <glib.h>

#include <algorithm>
#include <array>
#include <charconv>
#include <climits>
#include <cmath>
#include <limits>
#include <memory>

namespace lumora {

namespace {

constexpr char32_t BadLetter = 0xFFFD;
constexpr std::string_view WhiteSpace = " \t\n\r\v\f";

char LowerLetter(char letter) { return letter >= 'A' && letter <= 'Z' ? char(letter - 'A' + 'a') : letter; }
bool SameLetter(char a, char b) { return LowerLetter(a) == LowerLetter(b); }

/// Reads the letter at `at` and moves `at` behind it. Of a broken letter, only the bytes that could have begun it are
/// skipped, so that the next good letter is never swallowed.
char32_t NextLetter(std::string_view text, size_t& at) {
    // Needs `at` to be inside the text; callers check this in their loop condition. At least one
    // byte is consumed, so those loops end.
    unsigned char first = text[at++];
    if (first < 0x80) return first;
    int more = first >= 0xC2 && first < 0xE0   ? 1
               : first >= 0xE0 && first < 0xF0 ? 2
               : first >= 0xF0 && first < 0xF5 ? 3
                                               : 0;
    // This covers stray continuation bytes, 0xC0 and 0xC1, which could only begin overlong forms,
    // and everything from 0xF5 up.
    if (more == 0) return BadLetter;
    // The second byte tells overlong forms, halves of pairs and what lies beyond the last letter.
    unsigned char lowest = first == 0xE0 ? 0xA0 : first == 0xF0 ? 0x90 : 0x80;
    unsigned char highest = first == 0xED ? 0x9F : first == 0xF4 ? 0x8F : 0xBF;
    // Keeps the payload bits of the first byte: 0x1F, 0x0F or 0x07 for one, two or three more
    // bytes. "€" is E2 82 AC: 2, then 2 << 6 | 2 = 0x82, then 0x82 << 6 | 0x2C = 0x20AC.
    char32_t letter = first & (0x3F >> more);
    for (; more > 0; more--) {
        if (at >= text.size()) return BadLetter;
        unsigned char next = text[at];
        // `at` still points to the unfitting byte, so the next call reads it as a possible first
        // byte.
        if (next < lowest || next > highest) return BadLetter;
        letter = letter << 6 | (next & 0x3F);
        // Only the second byte has a narrower range; later ones may be anything from 0x80 to 0xBF.
        lowest = 0x80;
        highest = 0xBF;
        at++;
    }
    return letter;
}

void AppendLetter(std::string& text, char32_t letter) {
    // Halves of UTF-16 pairs and values beyond the last letter have no UTF-8 form, so the result
    // stays valid whatever comes in.
    if (letter > 0x10FFFF || (letter >= 0xD800 && letter < 0xE000)) letter = BadLetter;
    if (letter < 0x80) {
        text += char(letter);
    } else if (letter < 0x800) {
        text += {char(0xC0 | letter >> 6), char(0x80 | (letter & 0x3F))};
    } else if (letter < 0x10000) {
        text += {char(0xE0 | letter >> 12), char(0x80 | (letter >> 6 & 0x3F)), char(0x80 | (letter & 0x3F))};
    } else {
        text += {char(0xF0 | letter >> 18), char(0x80 | (letter >> 12 & 0x3F)), char(0x80 | (letter >> 6 & 0x3F)),
                 char(0x80 | (letter & 0x3F))};
    }
}

/// Reads a number as std::from_chars does, but allows a plus sign and white space around it.
template <class T> std::optional<T> ReadWhole(std::string_view text) {
    text = Trim(text);
    // from_chars knows no plus sign. The sign stays in "+-5", which is then refused instead of
    // being read as -5; a lone "+" is refused too.
    if (text.starts_with('+') && text.size() > 1 && text[1] != '-') text.remove_prefix(1);
    T value{};
    auto [end, problem] = std::from_chars(text.data(), text.data() + text.size(), value);
    // Stopping before the end is a failure as well: "12px" gives nothing rather than 12.
    if (problem != std::errc() || end != text.data() + text.size()) return {};
    return value;
}

// Negative zero equals 0 and so becomes "0", not "-0".
template <class T> std::string WriteShortest(T value) { return value == 0 ? "0" : fmt::format("{}", value); }

// Maps one letter to one letter, so a mapping that would need two letters can't be expressed here.
template <class F> std::string MapLetters(std::string_view text, F&& map) {
    std::string result;
    result.reserve(text.size());
    for (size_t at = 0; at < text.size();) AppendLetter(result, map(NextLetter(text, at)));
    return result;
}

int HexValue(char digit) {
    if (digit >= '0' && digit <= '9') return digit - '0';
    digit = LowerLetter(digit);
    return digit >= 'a' && digit <= 'f' ? digit - 'a' + 10 : -1;
}

/// In small letters, and "ß" as "ss".
std::string WithoutAccents(std::string_view text) {
    using Letters = std::unique_ptr<char, decltype(&g_free)>;
    // The detour through UTF-32 replaces bad bytes first, as GLib's functions need valid UTF-8 and
    // normalizing returns null without it.
    Letters small(g_utf8_casefold(FromUtf32(ToUtf32(text)).c_str(), -1), g_free);
    Letters apart(g_utf8_normalize(small.get(), -1, G_NORMALIZE_ALL), g_free);
    std::u32string plain = ToUtf32(apart.get());
    // Normalizing has split "ä" into "a" and U+0308; erasing the combining marks from U+0300 to
    // U+036F leaves the "a".
    std::erase_if(plain, [](char32_t letter) { return letter >= 0x300 && letter < 0x370; });
    return FromUtf32(plain);
}

} // namespace

std::optional<double> ReadNumber(std::string_view text) {
    // Most numbers end up in a float, so a larger one is refused: an infinite angle would spoil the view for good.
    constexpr double largest = std::numeric_limits<float>::max();
    auto value = ReadWhole<double>(text);
    // Every comparison with NaN is false, so "nan" is refused here together with "inf" and 1e39.
    return value && std::abs(*value) <= largest ? value : std::nullopt;
}

// A fraction or an overflow gives nothing: "2.5" leaves ".5" unread, and "3000000000" doesn't fit.
std::optional<int> ReadInteger(std::string_view text) { return ReadWhole<int>(text); }

std::string WriteNumber(float value) { return WriteShortest(value); }
std::string WriteNumber(double value) { return WriteShortest(value); }

std::string WriteFixed(double value, int digits) {
    // A reader takes 2.5 and 1.005 for halves and expects them to go up, but the stored value may lie a hair below.
    if (value != std::trunc(value)) value *= 1 + 4e-16;
    std::string text = fmt::format("{:.{}f}", value, std::max(digits, 0));
    // A small negative value can round to nothing: -0.001 with two digits is "-0.00" and loses its
    // sign here.
    if (text.starts_with('-') && text.find_first_not_of("-0.") == std::string::npos) text.erase(0, 1);
    return text;
}

std::string WriteRounded(double value, int digits) {
    std::string text = WriteFixed(value, digits);
    // Without a point the zeros belong to the number: 100 must not become "1". With one, "2.50"
    // becomes "2.5", and "2.00" becomes "2." and then "2".
    if (text.find('.') != std::string::npos) {
        text.erase(text.find_last_not_of('0') + 1);
        if (text.back() == '.') text.pop_back();
    }
    return text;
}

// The result is a view into the given text and must not outlive it.
std::string_view Trim(std::string_view text) {
    size_t start = text.find_first_not_of(WhiteSpace);
    if (start == std::string_view::npos) return {};
    return text.substr(start, text.find_last_not_of(WhiteSpace) - start + 1);
}

// Empty parts are kept: "a,,b" gives "a", "" and "b". There is at least one part, even for an
// empty text, and an empty separator gives the whole text.
std::vector<std::string> Split(std::string_view text, std::string_view separator) {
    std::vector<std::string> parts;
    size_t start = 0;
    if (!separator.empty()) {
        for (size_t end; (end = text.find(separator, start)) != std::string_view::npos; start = end + separator.size())
            parts.emplace_back(text.substr(start, end - start));
    }
    parts.emplace_back(text.substr(start));
    return parts;
}

std::string Join(const std::vector<std::string>& parts, std::string_view separator) {
    return fmt::format("{}", fmt::join(parts, separator));
}

std::string Replace(std::string text, std::string_view what, std::string_view with) {
    if (what.empty() || text.find(what) == std::string::npos) return text;
    // Inserted text is not searched again, so `with` may contain `what` without an endless loop.
    return Join(Split(text, what), with);
}

std::string LowerAscii(std::string_view text) {
    std::string result(text);
    std::transform(result.begin(), result.end(), result.begin(), LowerLetter);
    return result;
}

bool EqualsIgnoringCase(std::string_view a, std::string_view b) {
    return std::equal(a.begin(), a.end(), b.begin(), b.end(), SameLetter);
}

bool ContainsIgnoringCase(std::string_view text, std::string_view part) {
    // An empty part needs its own check: in an empty text, std::search would return the end, which
    // means not found.
    return part.empty() || std::search(text.begin(), text.end(), part.begin(), part.end(), SameLetter) != text.end();
}

bool StartsWithIgnoringCase(std::string_view text, std::string_view start) {
    return text.size() >= start.size() && EqualsIgnoringCase(text.substr(0, start.size()), start);
}

bool EndsWithIgnoringCase(std::string_view text, std::string_view end) {
    return text.size() >= end.size() && EqualsIgnoringCase(text.substr(text.size() - end.size()), end);
}

std::string Lower(std::string_view text) { return MapLetters(text, g_unichar_tolower); }
std::string Upper(std::string_view text) { return MapLetters(text, g_unichar_toupper); }

// Turns each run of digits into a '0', a byte for its length and the digits without leading zeros.
// "Tour 2" gives "tour ", '0', 1, "2" and "tour 10" gives "tour ", '0', 2, "10", so comparing
// bytes puts 2 first. The '0' keeps numbers where digits sort among other characters. The key is
// for comparing, not for showing.
std::string SortingKey(std::string_view text) {
    constexpr std::string_view digits = "0123456789";
    std::string plain = WithoutAccents(text), key;
    for (size_t at = 0; at < plain.size();) {
        size_t number = std::min(plain.find_first_of(digits, at), plain.size());
        size_t end = std::min(plain.find_first_not_of(digits, number), plain.size());
        key.append(plain, at, number - at);
        at = end;
        // No digits are left, so the text after the last number has just been copied and the loop
        // ends.
        if (number == end) continue;
        // Its length comes first, as a longer number is a greater one.
        number = std::min(plain.find_first_not_of('0', number), end);
        // For "007" only "7" remains, which makes it equal to "7"; "0" becomes length 0 with no
        // digits. The length is capped to fit one byte.
        key.append({'0', char(std::min<size_t>(end - number, 255))}).append(plain, number, end - number);
    }
    return key;
}

std::u16string ToUtf16(std::string_view text) {
    std::u16string result;
    result.reserve(text.size());
    for (size_t at = 0; at < text.size();) {
        char32_t letter = NextLetter(text, at);
        if (letter < 0x10000) {
            result += char16_t(letter);
        } else {
            // Letters beyond 0xFFFF take a pair: U+1F600 less 0x10000 is 0xF600, whose upper ten
            // bits give 0xD83D and whose lower ten give 0xDE00.
            result += char16_t(0xD800 + ((letter - 0x10000) >> 10));
            result += char16_t(0xDC00 + ((letter - 0x10000) & 0x3FF));
        }
    }
    return result;
}

std::string FromUtf16(std::u16string_view text) {
    std::string result;
    result.reserve(text.size());
    for (size_t at = 0; at < text.size(); at++) {
        char32_t letter = text[at];
        bool pair = letter >= 0xD800 && letter < 0xDC00 && at + 1 < text.size() && text[at + 1] >= 0xDC00 &&
                    text[at + 1] < 0xE000;
        // Moves past the second half as well. A half without its partner goes on unchanged, and
        // AppendLetter makes it U+FFFD.
        if (pair) letter = 0x10000 + ((letter - 0xD800) << 10) + (text[++at] - 0xDC00);
        AppendLetter(result, letter);
    }
    return result;
}

std::u32string ToUtf32(std::string_view text) {
    std::u32string result;
    result.reserve(text.size());
    for (size_t at = 0; at < text.size();) result += NextLetter(text, at);
    return result;
}

std::string FromUtf32(std::u32string_view text) {
    std::string result;
    result.reserve(text.size());
    for (char32_t letter : text) AppendLetter(result, letter);
    return result;
}

std::string CutUtf16(std::string_view text, size_t units) {
    size_t end = 0;
    for (size_t at = 0; at < text.size(); end = at) {
        size_t needed = NextLetter(text, at) < 0x10000 ? 1 : 2;
        // `end` still lies behind the last letter that fitted: of "a😀b" with 2 units only "a" is
        // kept, as the emoji needs two units itself.
        if (needed > units) break;
        units -= needed;
    }
    return std::string(text.substr(0, end));
}

size_t LengthUtf16(std::string_view text) {
    size_t length = 0;
    for (size_t at = 0; at < text.size();) length += NextLetter(text, at) < 0x10000 ? 1 : 2;
    return length;
}

bool IsUtf8(std::string_view text) {
    for (size_t at = 0; at < text.size();) {
        size_t start = at;
        // A text may properly contain U+FFFD, which decodes to the same value as a broken letter;
        // only its three bytes tell them apart.
        if (NextLetter(text, at) == BadLetter && text.substr(start, 3) != "\uFFFD") return false;
    }
    return true;
}

std::string EscapeUrl(std::string_view text) {
    std::string result;
    // Works on bytes, so "ä" becomes "%C3%A4". The type must be unsigned, or bytes from 0x80 up
    // would be formatted as negative numbers.
    for (unsigned char letter : text) {
        if (g_ascii_isalnum(letter) || letter == '-' || letter == '_' || letter == '.' || letter == '~')
            result += char(letter);
        else
            result += fmt::format("%{:02X}", letter);
    }
    return result;
}

std::string UnescapeUrl(std::string_view text) {
    std::string result;
    result.reserve(text.size());
    for (size_t at = 0; at < text.size(); at++) {
        // Both digits must lie inside the text: "%41" gives "A", while "%4" and "%zz" are copied
        // as they are. A plus sign is not turned into a space.
        int high = text[at] == '%' && at + 2 < text.size() ? HexValue(text[at + 1]) : -1;
        int low = high >= 0 ? HexValue(text[at + 2]) : -1;
        if (low >= 0) {
            result += char(high * 16 + low);
            at += 2;
        } else {
            result += text[at];
        }
    }
    return result;
}

std::string EscapeHtml(std::string_view text) {
    std::string result;
    result.reserve(text.size());
    // Each character of the input is looked at once, so the "&" of an inserted entity is not
    // escaped again.
    for (char letter : text) {
        switch (letter) {
        case '&': result += "&amp;"; break;
        case '<': result += "&lt;"; break;
        case '>': result += "&gt;"; break;
        case '"': result += "&quot;"; break;
        case '\'': result += "&#39;"; break;
        default: result += letter;
        }
    }
    return result;
}

std::string_view WithoutBom(std::string_view text) { return text.starts_with("\xEF\xBB\xBF") ? text.substr(3) : text; }

} // namespace lumora
