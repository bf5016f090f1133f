#pragma once

#include <string>
#include <string_view>

namespace lumora {

/// The reason of a failure as a sentence for users, in their language. `reason` is what the log gets: the program's own
/// words, perhaps with a library's in brackets behind them. Those that help a user have a term "Reason/…"; any other
/// one gives the text of `otherwise`, which says that the file itself is no good.
std::string ReasonForUser(std::string_view reason, std::string_view otherwise = "Reason/Other");

} // namespace lumora
