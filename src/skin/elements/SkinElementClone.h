#pragma once

#include "engine/base/Maths.h"
#include "engine/base/OrderedMap.h"
#include "engine/scene/Object.h"

#include <string>

namespace lumora {

class SkinElementCloner;

/// A copy of a cloner's elements: for a row of its table, a node, a floor plan or a language.
class SkinElementClone : public Component {
public:
    /// The placeholders by their full names: "$(ctitle)". They are valid for all elements below.
    OrderedMap<std::string> placeHolders;
    int cloneIndex = 0;
    /// The clone's node, or the tag of its row.
    std::string currentNode, tag;
    /// Whether the clone's node is shown, or one with its tag.
    bool CloneActive() const;

    Ref<SkinElementCloner> parentCloner;
    /// On while a pointer drags the clone: layouts then leave it in its place.
    bool isDragging = false;

    /// A clone is hidden while it is on another page, and while it is scrolled far out of sight.
    void SetOnPage(bool on);
    void SetNearView(bool near);
    bool OnPage() const { return onPage; }

private:
    bool onPage = true, nearView = true;
};

} // namespace lumora
