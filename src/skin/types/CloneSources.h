#pragma once

#include "engine/base/OrderedMap.h"
#include "state/tour/TourState.h"

#include <string>
#include <string_view>
#include <vector>

namespace lumora {

class SkinElement;

/// The values for a clone.
struct CloneValues {
    OrderedMap<std::string> placeHolders;
    std::string node, tag;
};
using CloneItem = TourSkinData::MenuTableItem;

/// The most objects that a cloner, with those in it, may have. Of a longer table, only enough is read to know that it
/// is too long.
constexpr size_t mostClonedObjects = 20000;

/// The rows that the tour or the skin's script give to a cloner that asks for them, else its own.
std::vector<CloneItem> ReadCloneTable(const SkinElement& cloner);

/// `source` is "table", "nodes", "floorplans" or "translations"; any other has nothing. Nodes have all of the tags.
std::vector<CloneValues> ListCloneValues(std::string_view source, const std::vector<CloneItem>& table,
                                         const std::vector<std::string>& tags);

} // namespace lumora
