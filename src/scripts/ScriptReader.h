#pragma once

#include <string>
#include <string_view>
#include <vector>

namespace lumora {

/// A command of a script: "goto(hall, 90)".
struct ScriptCommand {
    /// In lower case.
    std::string name;
    /// The texts between the parentheses, still with their spaces and quotes.
    std::vector<std::string> parameters;
    /// Each "(" has its ")" and each "'" its second, and nothing stands between the last ")" and the ";".
    bool isWhole = true;
};

/// Commands end with ";", parameters with ",". Neither counts between single quotes or within parentheses, so a
/// parameter can be a whole command. An apostrophe within a word is a letter. "//" begins a comment, but not in quotes
/// or in an address.
std::vector<ScriptCommand> ReadScript(std::string_view script);
/// Whether a single quote has no second one.
bool HasOpenQuote(std::string_view script);

} // namespace lumora
