#pragma once

#include "engine/pointers/Listeners.h"
#include "engine/pointers/Pointers.h"

namespace lumora {

/// The object that keys go to. Arrows, Tab and a gamepad move the selection between all objects that a pointer could
/// click.
class KeySelection {
public:
    explicit KeySelection(Pointers& pointers) : pointers(pointers) {}

    Object* Selected() const { return selected.Get(); }
    void Select(Object* object);
    /// The selected object as a pointer's hit, for listeners that know pointers only.
    std::optional<PointerHit> Hit() const;

    void Step();
    /// Deselects an object that was hidden or destroyed in this frame.
    void LeaveLost();
    /// Forgets an object that was destroyed while destroyed objects were being deleted, and that can't be told any
    /// more.
    void ForgetDead();

private:
    struct Place {
        Object* object;
        glm::vec2 middle;
    };
    glm::ivec2 Direction();
    void MoveBy(glm::ivec2 direction);
    void MoveInOrder(bool backward);
    /// All objects that want keys or clicks, in the order of the tree.
    std::vector<Place> Places() const;
    void AddPlaces(Object& object, std::vector<Place>& places) const;
    /// Selects the first object that a pointer could click now.
    void SelectFirst(const std::vector<Place>& places);
    bool IsReachable(Object& object, glm::vec2 middle) const;
    bool Accepts(Object& object) const;
    void Submit();

    Pointers& pointers;
    Ref<Object> selected;
    std::vector<Listener<KeyListener>> listeners;
    glm::ivec2 held{0};
    double nextStep = 0;
};

} // namespace lumora
