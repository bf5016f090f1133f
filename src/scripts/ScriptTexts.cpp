#include "scripts/ScriptTexts.h"

#include "engine/base/Pattern.h"
#include "engine/base/Texts.h"

namespace lumora {

std::string RewriteBracketVariables(std::string text) {
    if (text.find("{[") == std::string::npos) return text;
    static const Pattern variable(R"(\{\[(\w+)\]\})");
    return variable.ReplaceAll(text, [](const Pattern::Match& match) { return "$(*" + Lower(match[1]) + ")"; });
}

std::string RewriteKillSources(std::string script) {
    if (!ContainsIgnoringCase(script, "kill")) return script;
    static const Pattern kill(R"((kill\s*\(\s*['"])(?:lumo_script_start|lumo_onstart)(['"]))", Pattern::IgnoreCase);
    return kill.ReplaceAll(script, [](const Pattern::Match& match) { return match[1] + "lumo_n_onstart" + match[2]; });
}

} // namespace lumora
