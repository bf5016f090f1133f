#pragma once

#include "engine/base/Json.h"

#include <string>
#include <string_view>
#include <vector>

namespace lumora {

// What authors have misspelt.

/// The name that a word stands for, with two letters swapped or one wrong in five at most; empty when no name is so
/// near. Other digits are no mistake: "card2" is not "card1".
std::string_view NameMeantBy(std::string_view word, const std::vector<std::string_view>& names);
/// The end of a sentence about a misspelt word: `: is "text" meant?`. Empty when nothing is meant.
std::string HintAt(std::string_view meant);
/// Lists the members of an object that have none of these names, in any letter case, each with the name that was
/// probably meant. Members such as "_note" or "//" are comments.
std::string UnknownMembers(const Json& object, const std::vector<std::string_view>& names);

} // namespace lumora
