#pragma once

#include <string>
#include <string_view>

namespace lumora {

// Word processors curl the quotes that authors type.

/// JSON in which curled quotes around a text are plain ones. Within a text they are letters. Other blanks than the
/// usual one, which JSON refuses between texts, become that.
std::string WithPlainQuotesAround(std::string_view json);
std::string WithPlainApostrophes(std::string_view text);
/// The text with all quotes and apostrophes plain, to compare what was written with what was typed.
std::string WithPlainQuotes(std::string_view text);

} // namespace lumora
