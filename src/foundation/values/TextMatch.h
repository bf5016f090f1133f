#pragma once

#include "engine/base/OrderedMap.h"

#include <optional>
#include <string>
#include <string_view>

namespace lumora {

// Matching of typed answers that need not be spelled exactly, and cleaning of authored texts with foreign markup.

/// How many letters must be added, left out or changed to turn one text into the other.
int ComputeLevenshteinDistance(std::string_view source, std::string_view target, bool caseSensitive = false);
/// Blanks of any kind and number count as one.
bool IsFuzzyMatch(std::string_view input, std::string_view answer, int tolerance, bool caseSensitive = false);
/// The value of the first key that the input matches, in the table's order.
std::optional<std::string> GetFuzzyMatchString(const OrderedMap<std::string>& answers, std::string_view input,
                                               int tolerance, bool caseSensitive = false);
/// Whether two numbers, with "." or "," as decimal point, differ by no more than the tolerance. False when one of them
/// is no number.
bool CompareWithTolerance(std::string_view first, std::string_view second, float tolerance);

/// The text without opening font and hotspot tags; "</br>" becomes "<BR>".
std::string StripHTML(std::string_view text);
/// The plain ASCII letters of the text, without line breaks and tabs.
std::string RemoveControlCharacters(std::string_view text);

} // namespace lumora
