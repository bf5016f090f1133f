#pragma once

#include <string>
#include <string_view>

namespace lumora {

// Older ways to write things in a tour's texts and scripts, brought into the form that the player runs.

/// `{[name]}` becomes `$(*name)`, the placeholder of a variable.
std::string RewriteBracketVariables(std::string text);
/// A script that stops a node's start script by an old name of it stops it by the name it has now.
std::string RewriteKillSources(std::string script);

} // namespace lumora
