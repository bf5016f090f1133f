#pragma once

#include "engine/pointers/Listeners.h"
#include "engine/pointers/Pointers.h"

#include <span>

namespace lumora {

/// The object that keys go to. Arrows, Tab and a gamepad move the selection between all objects that a pointer could
/// click: each is selected once, however many parts of it a pointer could meet, and stays so when these change.
class KeySelection {
public:
    explicit KeySelection(Pointers& pointers) : pointers(pointers) {}

    Object* Selected() const { return selected.Get(); }
    void Select(Object* object);
    /// Makes Tab begin anew in this object, and not where the selection was when it was there last.
    void BeginAnewIn(Object& object);
    /// Makes Tab begin in this object, wherever the selection was.
    void BeginIn(Object& object);
    /// What a pointer on the selected object would meet, for listeners that know pointers only.
    std::optional<PointerHit> Hit();

    void Step();
    /// Deselects an object that was hidden or destroyed in this frame.
    void LeaveLost();
    /// Forgets an object that was destroyed while destroyed objects were being deleted, and that can't be told any
    /// more.
    void ForgetDead();

private:
    /// Where a pointer would meet `part`, a click on which reaches `object`.
    struct Place {
        Object* object;
        Object* part;
        glm::vec2 middle;
    };
    /// An object on which Enter was pressed, and all that keys could find then: what they find later, it has opened.
    struct Use {
        bool HasOpened(const Object* other) const {
            return std::ranges::none_of(found, [&](auto& object) { return object == other; });
        }
        Ref<Object> object;
        std::vector<Ref<Object>> found;
    };
    glm::ivec2 Direction();
    void MoveBy(glm::ivec2 direction);
    void MoveInOrder(bool backward);
    /// When a panel has closed in which the selection was: selects what had opened the panel.
    bool GoBack();
    /// All objects that want keys or clicks except this one, in the order of the tree: from the place on where the
    /// selection is, or was last.
    std::vector<Place> Others(const Object* except) const;
    void AddPlaces(Object& object, std::vector<Place>& places, const Object* from, size_t& here) const;
    /// Selects the first object that a pointer could click now; false when there is none.
    bool SelectFirst(std::span<const Place> places);
    /// The part that a pointer meets there; null when something else is in the way.
    Object* Reach(const Place& place) const;
    bool IsInWindow(const Place& place) const;
    /// Whether something else lies over the selected object now, such as a document that Enter has opened.
    bool IsCovered() const;
    void Leave();
    bool Accepts(Object& object) const;
    void Submit();
    void Remember();

    Pointers& pointers;
    Ref<Object> selected, touched;
    /// The object that was selected last, and its parent, from which Tab goes on.
    Ref<Object> last, aboveLast;
    /// Enter was pressed on the selected object.
    bool submitted = false;
    /// The selected object was hidden or destroyed, and nothing has been selected since.
    bool lost = false;
    /// Each one stands in what the one before it has opened.
    std::vector<Use> uses;
    /// What was hidden or outside the window when Enter was pressed last: the next Tab goes first into what that has
    /// opened.
    std::vector<Ref<Object>> hidden;
    std::vector<Listener<KeyListener>> listeners;
    glm::ivec2 held{0};
    double nextStep = 0;
};

} // namespace lumora
