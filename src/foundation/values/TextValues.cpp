/*
 * Turns hand-written texts into numbers, lists and durations. The number readers differ in what a
 * comma means and leave the parsing itself to `ReadNumber`; the duration reader scans its digits
 * on its own and gives 0 for a text without any.
 */
#include "foundation/values/TextValues.h"

#include <fmt/format.h>

#include <algorithm>

namespace lumora {

namespace {
bool IsDigit(char letter) { return letter >= '0' && letter <= '9'; }
} // namespace

std::optional<double> ReadGroupedNumber(std::string_view text) {
    // Without a point this is the text's length, so the second `substr` gives an empty piece
    // instead of throwing.
    size_t point = std::min(text.find('.'), text.size());
    std::string plain(text.substr(0, point));
    std::erase(plain, ',');
    return ReadNumber(plain.append(text.substr(point)));
}

float ParseFloat(std::string_view text, float otherwise, bool alwaysDecimalDot) {
    auto value = alwaysDecimalDot ? ReadNumber(Replace(std::string(text), ",", ".")) : ReadNumber(text);
    return value ? static_cast<float>(*value) : otherwise;
}

std::vector<std::string> StringToStringList(std::string_view text, bool removeSpaces, bool unique) {
    std::string plain(text);
    // Done before splitting, so that with `unique` the pieces of "a, a" count as equal.
    if (removeSpaces) std::erase(plain, ' ');
    std::vector<std::string> list;
    for (auto& piece : Split(plain, ","))
        if (!unique || std::ranges::find(list, piece) == list.end()) list.push_back(std::move(piece));
    return list;
}

float ConvertToSeconds(std::string_view text) {
    double hours = 0, minutes = 0, seconds = 0;
    for (size_t at = 0; at < text.size();) {
        if (!IsDigit(text[at])) {
            at++;
            continue;
        }
        double number = 0;
        while (at < text.size() && IsDigit(text[at])) number = number * 10 + (text[at++] - '0');
        // A number with no h or m right behind it counts as seconds: "1h5m30s" gives 3600 + 300 +
        // 30 = 3930.
        char unit = at < text.size() ? text[at] : ' ';
        (unit == 'h' || unit == 'H' ? hours : unit == 'm' || unit == 'M' ? minutes : seconds) = number;
    }
    return static_cast<float>(hours * 3600 + minutes * 60 + seconds);
}

} // namespace lumora
