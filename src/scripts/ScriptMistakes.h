#pragma once

#include "scripts/LUMOCommands.h"

namespace lumora {

/// What a command can't do with the values between its parentheses; empty when nothing is wrong. Values that come from
/// a variable are known only when the script runs. `command` is in lower case, without "lumo.".
std::string MistakeInValues(std::string_view command, const LUMOCommands::Takes& takes,
                            const LUMOCommands::Parameters& values);

} // namespace lumora
