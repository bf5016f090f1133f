#pragma once

#include "foundation/preferences/Preference.h"
#include "foundation/values/Record.h"

#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

namespace lumora {

/// Tags by which authors control the player for a tour or a node: "floor=1.2|compass|effect=snow". Known tags become
/// preferences; all of them can be looked up.
class TagHandler {
public:
    /// The tags that were applied since the last reset, by node id; keys are in lower case.
    static inline std::unordered_map<std::string, Record> TagDictPano;

    /// A tag without a value counts as "1". When a tag is repeated, the last one wins.
    static Record ParseNodeTags(std::string_view tags);
    /// What the author of these tags must be told, a sentence for each mistake. Words of the author's own are none:
    /// skins and maps read them. Any thread.
    static std::vector<std::string> FindMistakes(Scope scope, std::string_view tags);
    /// `scope` is Pano for the tags of a node that opens, or Tour.
    static void ActivateTags(Scope scope, std::string_view tags, const std::string& nodeId);
    /// Called with every reset of the panorama.
    static void ResetTags() { TagDictPano.clear(); }
};

} // namespace lumora
