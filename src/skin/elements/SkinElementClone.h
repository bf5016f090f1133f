#pragma once

#include "engine/base/OrderedMap.h"
#include "engine/scene/Object.h"

#include <string>

namespace lumora {

/// One copy of a cloner's elements: for a row of its table, a node, a floor plan or a language.
class SkinElementClone : public Component {
public:
    /// By their whole names: "$(ctitle)". They hold for all elements below.
    OrderedMap<std::string> placeHolders;
    int cloneIndex = 0;
    /// The node that it stands for, and whether that one is shown.
    std::string currentNode;
    bool cloneActive = false;
};

} // namespace lumora
