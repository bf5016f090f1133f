#pragma once

#include "engine/scene/Component.h"

#include <vector>

namespace lumora {

/// Whose turn it is in the steps of a frame: by the type's order, then by creation. Part of the world.
class StepLists {
public:
    /// After its OnEnable: it waits for its Start, or takes steps again.
    void Add(Component& component);
    void StartNew();

    void FixedUpdate() { Run(fixedUpdates, &Component::FixedUpdate, "FixedUpdate"); }
    void Update() { Run(updates, &Component::Update, "Update"); }
    void LateUpdate() { Run(lateUpdates, &Component::LateUpdate, "LateUpdate"); }

    /// After a component was disabled or destroyed.
    void Remove() { someLeft = true; }
    /// Forgets those who left; must be called before one of them is deleted.
    void Tidy();

private:
    struct List {
        std::vector<Component*> members;
        /// Those behind came later and may belong further to the front.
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
