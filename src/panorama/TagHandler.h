#pragma once

#include "foundation/values/Record.h"

#include <string>
#include <string_view>
#include <unordered_map>

namespace lumora {

/// Tags by which authors steer the player for a tour or a node: "floor=1.2|compass|effect=snow". The known ones become
/// preferences; all can be looked up.
class TagHandler {
public:
    /// By node id, the tags that were applied since the last reset; keys in lower case.
    static inline std::unordered_map<std::string, Record> TagDictPano;

    /// A tag without a value counts as "1"; the last one of a name wins.
    static Record ParseNodeTags(std::string_view tags);
    /// `layer` is "pano" for the tags of the node that opens, or "tour".
    static void ActivateTags(std::string_view layer, std::string_view tags, const std::string& nodeId);
    /// With every reset of the panorama.
    static void ResetTags() { TagDictPano.clear(); }
};

} // namespace lumora
