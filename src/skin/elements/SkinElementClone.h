#pragma once

#include "engine/base/Maths.h"
#include "engine/base/OrderedMap.h"
#include "engine/scene/Object.h"

#include <string>

namespace lumora {

class SkinElementCloner;

/// One copy of a cloner's elements: for a row of its table, a node, a floor plan or a language.
class SkinElementClone : public Component {
public:
    /// By their whole names: "$(ctitle)". They hold for all elements below.
    OrderedMap<std::string> placeHolders;
    int cloneIndex = 0;
    /// The node that it stands for, or the tag of its row.
    std::string currentNode, tag;
    /// Whether its node is shown, or one with its tag.
    bool CloneActive() const;

    Ref<SkinElementCloner> parentCloner;
    /// A pointer holds it: layouts leave it where it is.
    bool isDragging = false;

    /// It is hidden while it is on another page, and while it is scrolled far out of sight.
    void SetOnPage(bool on);
    void SetNearView(bool near);
    bool OnPage() const { return onPage; }

private:
    bool onPage = true, nearView = true;
};

} // namespace lumora
