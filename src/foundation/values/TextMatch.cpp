/*
 * Compares typed answers with expected ones, as text or as numbers, and cleans authored texts. For
 * a fuzzy match both texts are first brought to the form that people see, then their edit distance
 * is held against the tolerance. The table lookup repeats this for its keys in turn.
 */
#include "foundation/values/TextMatch.h"

#include "engine/base/Log.h"
#include "engine/base/Pattern.h"
#include "engine/base/Texts.h"

#include <glib.h>

#include <algorithm>
#include <cmath>
#include <numeric>
#include <vector>

namespace lumora {

int ComputeLevenshteinDistance(std::string_view source, std::string_view target, bool caseSensitive) {
    // Distances count UTF-16 units, so an umlaut is one step, but an emoji outside the basic plane
    // is two.
    std::u16string from = ToUtf16(caseSensitive ? std::string(source) : Lower(source));
    std::u16string to = ToUtf16(caseSensitive ? std::string(target) : Lower(target));
    // A single row of the table is enough: the distances from the first letters of `from` to every beginning of `to`.
    std::vector<int> row(to.size() + 1);
    std::iota(row.begin(), row.end(), 0);
    for (size_t i = 0; i < from.size(); i++) {
        // The first column is the cost of dropping all letters of `from` so far; its old value is
        // the diagonal for the first comparison.
        int diagonal = row[0]++;
        for (size_t j = 0; j < to.size(); j++) {
            int changed = diagonal + (from[i] != to[j]);
            // The old entry must be saved before it is overwritten: it is the cost from above now,
            // and the diagonal for the next letter.
            diagonal = row[j + 1];
            row[j + 1] = std::min({changed, row[j] + 1, diagonal + 1});
        }
    }
    return row.back();
}

/// The text as people see it: an umlaut may be stored as two letters, and blanks may be of any kind and number.
static std::string AsSeen(std::string_view text) {
    std::u32string seen;
    // Gives null for invalid UTF-8; the text is then used as it came.
    char* composed = g_utf8_normalize(text.data(), gssize(text.size()), G_NORMALIZE_DEFAULT_COMPOSE);
    for (char32_t letter : ToUtf32(composed ? composed : text)) {
        if (g_unichar_isspace(letter)) letter = U' ';
        if (letter != U' ' || !seen.ends_with(U' ')) seen += letter;
    }
    g_free(composed);
    return std::string(Trim(FromUtf32(seen)));
}

bool IsFuzzyMatch(std::string_view input, std::string_view answer, int tolerance, bool caseSensitive) {
    return ComputeLevenshteinDistance(AsSeen(input), AsSeen(answer), caseSensitive) <= tolerance;
}

std::optional<std::string> GetFuzzyMatchString(const OrderedMap<std::string>& answers, std::string_view input,
                                               int tolerance, bool caseSensitive) {
    // The first key within the tolerance wins, even if a later one is closer: with tolerance 1,
    // "car" already matches "cat".
    for (auto& [answer, value] : answers)
        if (IsFuzzyMatch(input, answer, tolerance, caseSensitive)) return value;
    return {};
}

bool CompareWithTolerance(std::string_view first, std::string_view second, float tolerance) {
    auto a = ReadNumber(Replace(std::string(first), ",", "."));
    auto b = ReadNumber(Replace(std::string(second), ",", "."));
    // The difference is narrowed to the tolerance's own type. As doubles, 0.7 would exceed a
    // tolerance of 0.7f, which is slightly smaller.
    if (a && b) return static_cast<float>(std::abs(*a - *b)) <= tolerance;
    Log::Error("[CompareWithTolerance] One of these is no number: {} / {}", first, second);
    return false;
}

std::string StripHTML(std::string_view text) {
    static const Pattern tags("<(?:font|hotspot).*?>", Pattern::IgnoreCase);
    static const Pattern lineBreaks("</br>", Pattern::IgnoreCase);
    std::string plain = tags.ReplaceAll(text, [](auto&) { return std::string(); });
    return lineBreaks.ReplaceAll(plain, [](auto&) { return std::string("<BR>"); });
}

std::string RemoveControlCharacters(std::string_view text) {
    std::string plain(text);
    // All bytes of a non-ASCII letter in UTF-8 are above 0x7F, so it vanishes whole: "Tür" becomes
    // "Tr".
    std::erase_if(plain, [](unsigned char letter) { return letter < 0x20 || letter > 0x7F; });
    return plain;
}

} // namespace lumora
