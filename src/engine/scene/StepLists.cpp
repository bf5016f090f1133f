/*
 * Calls Start once on each new component, then its step methods in a fixed order, frame after
 * frame. Add puts a component that has not started into `fresh`; StartNew starts it and joins it
 * to the lists that its type needs. Components that leave stay listed, and Run passes over them
 * until Tidy drops them.
 */
#include "engine/scene/StepLists.h"

#include <algorithm>
#include <utility>

namespace lumora {

void StepLists::Add(Component& component) {
    if (component.started)
        Join(component);
    else
        fresh.push_back(&component);
}

void StepLists::StartNew() {
    for (size_t i = 0; i < fresh.size(); i++) { // a component's Start may make more components
        Component& component = *fresh[i];
        if (component.started || component.destroyed || !component.running) continue;
        // Set before the call: if Start switches the component off and on again, Add then joins it
        // instead of queuing a second Start.
        component.started = true;
        component.Call(&Component::Start, "Start");
        Join(component);
    }
    fresh.clear();
}

void StepLists::Join(Component& component) {
    if (component.listed || !component.TakesSteps()) return;
    component.listed = true;
    if (component.type->hasFixedUpdate) fixedUpdates.members.push_back(&component);
    if (component.type->hasUpdate) updates.members.push_back(&component);
    if (component.type->hasLateUpdate) lateUpdates.members.push_back(&component);
}

void StepLists::Run(List& list, void (Component::*step)(), const char* name) {
    Sort(list);
    for (size_t i = 0; i < list.sorted; i++) { // components that join meanwhile have their turn next time
        Component& component = *list.members[i];
        if (component.TakesSteps()) component.Call(step, name);
    }
}

// Sorts only the newcomers and merges them in. With (order, number) pairs, (0,3) (5,1) followed by
// the new (0,7) becomes (0,3) (0,7) (5,1).
void StepLists::Sort(List& list) {
    if (list.sorted == list.members.size()) return;
    auto before = [](const Component* a, const Component* b) {
        return a->type->order != b->type->order ? a->type->order < b->type->order : a->number < b->number;
    };
    auto added = list.members.begin() + list.sorted;
    std::sort(added, list.members.end(), before);
    std::inplace_merge(list.members.begin(), added, list.members.end(), before);
    list.sorted = list.members.size();
}

void StepLists::Tidy() {
    if (!std::exchange(someLeft, false)) return;
    std::erase_if(fresh, [](Component* component) { return component->destroyed || !component->running; });
    for (List* list : {&fixedUpdates, &updates, &lateUpdates}) {
        // Erasing keeps the order, so after this sort all remaining members can be counted as
        // sorted.
        Sort(*list);
        std::erase_if(list->members, [](Component* component) {
            if (component->TakesSteps()) return false;
            component->listed = false;
            return true;
        });
        list->sorted = list->members.size();
    }
}

} // namespace lumora
