#pragma once

#include <string>
#include <string_view>
#include <vector>

namespace lumora {

/// What a command can't do with the values between its parentheses; empty when nothing is wrong. Values that come from
/// a variable are known only when the script runs. `command` is in lower case, without "lumo.".
std::string MistakeInValues(std::string_view command, const std::vector<std::string>& values);
/// The scripts among the values: those that the command runs.
std::vector<std::string> ScriptsIn(std::string_view command, const std::vector<std::string>& values);

} // namespace lumora
