#pragma once

#include "engine/scene/Component.h"

#include <vector>

namespace lumora {

/// The components that take steps in each frame: ordered by their type's order, then by creation. Part of the world.
class StepLists {
public:
    /// Call this after a component's OnEnable: it gets its Start, or takes steps again.
    void Add(Component& component);
    void StartNew();

    void FixedUpdate() { Run(fixedUpdates, &Component::FixedUpdate, "FixedUpdate"); }
    void Update() { Run(updates, &Component::Update, "Update"); }
    void LateUpdate() { Run(lateUpdates, &Component::LateUpdate, "LateUpdate"); }

    /// Call this after a component was disabled or destroyed.
    void Remove() { someLeft = true; }
    /// Drops the components that have left. Must be called before one of them is deleted.
    void Tidy();

private:
    struct List {
        std::vector<Component*> members;
        /// How many members are in order. Those behind them came later and may belong further to the front.
        size_t sorted = 0;
    };
    void Join(Component& component);
    void Run(List& list, void (Component::*step)(), const char* name);
    static void Sort(List& list);

    std::vector<Component*> fresh;
    List fixedUpdates, updates, lateUpdates;
    bool someLeft = false;
};

} // namespace lumora
