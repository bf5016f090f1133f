#pragma once

#include "engine/scene/Object.h"
#include "skin/logic/ElementLogicBlock.h"

#include <set>
#include <string>
#include <vector>

namespace lumora {

/// Has the element's logic evaluated in the next frame. For code that changes a state without an event, such as whether
/// the element is hovered or active.
void MarkLogicDirty(SkinElement& element);

/// Keeps the properties of an element at the values that its logic blocks determine.
class SkinElementLogic : public Component {
public:
    static void Add(SkinElement& element, ElementLogicBlock block);
    /// Evaluates all blocks, and from now on does so whenever a value that they test changes.
    void InitLogic();
    void CheckLogicBlocks();
    /// Does so for the blocks that test one of these variables, by their names in lower case, also where something else
    /// has changed the property since.
    void Follow(const std::set<std::string>& variables);

    /// Call this once a frame: evaluates the marked logic, then the logic that tests values without events.
    static void CheckDirtyAndPolled();
    static void Reset();

private:
    friend void MarkLogicDirty(SkinElement& element);

    Ref<SkinElement> element;
    std::vector<ElementLogicBlock> logicBlocks;
    bool logicInitialized = false, dirty = false;
};

} // namespace lumora
