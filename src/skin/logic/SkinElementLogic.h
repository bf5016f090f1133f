#pragma once

#include "engine/scene/Object.h"
#include "skin/logic/ElementLogicBlock.h"

#include <vector>

namespace lumora {

/// The element's logic is looked at in the next frame: for those who change what only it can see, such as whether it
/// is hovered or active.
void MarkLogicDirty(SkinElement& element);

/// Keeps the properties of an element as its logic blocks want them.
class SkinElementLogic : public Component {
public:
    static void Add(SkinElement& element, ElementLogicBlock block);
    /// Looks at all blocks, and from now on whenever something changes that they test.
    void InitLogic();
    void CheckLogicBlocks();

    /// Once a frame: the dirty ones, then those that test something that changes without an event.
    static void CheckDirtyAndPolled();
    static void Reset();

private:
    friend void MarkLogicDirty(SkinElement& element);

    Ref<SkinElement> element;
    std::vector<ElementLogicBlock> logicBlocks;
    bool logicInitialized = false, dirty = false;
};

} // namespace lumora
