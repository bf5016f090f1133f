#pragma once

#include "engine/base/Log.h"
#include "engine/base/Texts.h"
#include "foundation/edition/EnumNames.h"

#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace lumora {

// Readers for values that people wrote as text. They return the caller's default when a text can't be read.

/// A number as tour files and quiz answers hold it: "," only groups digits, so "1,5" is 15.
std::optional<double> ReadGroupedNumber(std::string_view text);

/// With `alwaysDecimalDot` a "," is a decimal point.
float ParseFloat(std::string_view text, float otherwise, bool alwaysDecimalDot = true);

/// The pieces between commas; empty ones stay.
std::vector<std::string> StringToStringList(std::string_view text, bool removeSpaces = false, bool unique = false);

/// Seconds of "1h5m30s", "90" or "2m"; the last number of each unit counts.
float ConvertToSeconds(std::string_view text);

} // namespace lumora
