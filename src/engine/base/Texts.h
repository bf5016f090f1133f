#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace lumora {

// Texts are always UTF-8. Numbers have a decimal point, whatever the system's language.

/// The whole text as a number: white space around it, sign, point and exponent allowed, nothing else.
std::optional<double> ReadNumber(std::string_view text);
/// The whole text as a whole number that fits 32 bits.
std::optional<int> ReadInteger(std::string_view text);
/// The shortest text that reads back as the same value: "2", "12.5", "-1.5".
std::string WriteNumber(float value);
std::string WriteNumber(double value);
/// With exactly, or at most, this many digits behind the point: (1.5, 3) gives "1.500" or "1.5". Halves go up: 2.5 is
/// "3".
std::string WriteFixed(double value, int digits);
std::string WriteRounded(double value, int digits);

std::string_view Trim(std::string_view text);
std::vector<std::string> Split(std::string_view text, std::string_view separator);
std::string Join(const std::vector<std::string>& parts, std::string_view separator);
std::string Replace(std::string text, std::string_view what, std::string_view with);

/// Letters A to Z only: for keys, file endings, addresses.
std::string LowerAscii(std::string_view text);
bool EqualsIgnoringCase(std::string_view a, std::string_view b);
bool ContainsIgnoringCase(std::string_view text, std::string_view part);
bool StartsWithIgnoringCase(std::string_view text, std::string_view start);
bool EndsWithIgnoringCase(std::string_view text, std::string_view end);
/// Letters of every script: for what people typed or read.
std::string Lower(std::string_view text);
std::string Upper(std::string_view text);
/// What names are sorted by in lists that people read: "Tour 2" comes before "tour 10", and "Ärzte" before "Bad".
std::string SortingKey(std::string_view text);

/// Bad bytes become U+FFFD.
std::u16string ToUtf16(std::string_view text);
std::string FromUtf16(std::u16string_view text);
std::u32string ToUtf32(std::string_view text);
std::string FromUtf32(std::u32string_view text);
/// The first so many UTF-16 units, never half a letter.
std::string CutUtf16(std::string_view text, size_t units);
size_t LengthUtf16(std::string_view text);
bool IsUtf8(std::string_view text);

/// Writes and reads %XX escapes. Decoding leaves a broken escape as it stands.
std::string EscapeUrl(std::string_view text);
std::string UnescapeUrl(std::string_view text);
std::string EscapeHtml(std::string_view text);

/// The text without its byte-order mark.
std::string_view WithoutBom(std::string_view text);

} // namespace lumora
