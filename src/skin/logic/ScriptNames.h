#pragma once

#include <map>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace lumora {

/// Finds the elements and variables that scripts and texts name and that stand nowhere in the tour. Most scripts run
/// only when somebody clicks, and no author tries all clicks.
class ScriptNames {
public:
    /// What is wrong with a script's names, a sentence for each mistake. A skin's elements have names, too: so call
    /// this only when its file was read.
    static std::vector<std::string> FindMistakes(std::string_view script);
    /// The same for the variables that a text of the tour shows. Call this when the node's scripts have made theirs.
    static std::vector<std::string> FindMistakesInText(std::string_view text);
    /// The names in the place of which readers see nothing, in a text whose other placeholders are filled in.
    static std::vector<std::string> UnknownVariablesIn(std::string_view filledIn);
    /// What is wrong with a text that shows a variable which doesn't exist; empty when that may still be made.
    static std::string MistakeInText(const std::string& variable);
    /// Tells the author of the words of the node and its hotspots, and of the scripts behind those.
    static void CheckNode(const std::string& nodeId);
    /// Call this before another tour or skin.
    static void Forget() {
        known.clear();
        made.reset();
    }

private:
    static std::string MistakeInElement(const std::string& name);
    static std::string MistakeInVariable(const std::string& name);
    /// The variables that scripts of the tour and of its skin set, and those in which questions keep their answers.
    static const std::vector<std::string>& MadeByScripts();
    static bool IsMadeByScript(const std::string& variable);
    /// Whether the tour's file names a variable otherwise than in a text, as a property or a question's
    /// "savetovariable", or whether an action or a field of the skin makes it.
    static bool IsMadeLater(const std::string& variable);

    /// The ids and skin ids in the tour and its skin, by their lower case. Gathered when the first script needs them.
    static inline std::map<std::string, std::string> known;
    static inline std::optional<std::vector<std::string>> made;
};

} // namespace lumora
