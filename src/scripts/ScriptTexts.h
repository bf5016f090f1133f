#pragma once

#include <string>
#include <string_view>

namespace lumora {

// Turns old forms in a tour's texts and scripts into the form that the player runs.

/// `{[name]}` becomes `$(*name)`, the placeholder of a variable.
std::string RewriteBracketVariables(std::string text);
/// A node's start script has a new name: scripts that stop it by an old name are rewritten to the new one.
std::string RewriteKillSources(std::string script);

} // namespace lumora
