#pragma once

#include "engine/pointers/Listeners.h"
#include "engine/pointers/Pointers.h"

#include <array>

namespace lumora {

/// The state of a pointer in one frame.
struct PointerSample {
    /// Pixels; none for a tracked ray.
    std::optional<glm::vec2> position;
    Ray ray;
    std::optional<PointerHit> hit;
    std::array<ButtonState, 3> buttons;
    glm::vec2 scroll{0};
    Ref<Object> source;
};

/// The objects that hear of a press: of its begin, of the click and of the drag. They are null where nobody listens.
struct PressTargets {
    static PressTargets At(Object* met);
    bool operator==(const PressTargets&) const = default;
    Ref<Object> down, click, drag;
};

/// A click that a second one may follow.
struct FirstClick {
    double time = 0;
    MouseButton button = MouseButton::Left;
    glm::vec2 position{0};
    Ray ray;
    /// It has met nothing at all.
    bool empty = false;
    PressTargets targets;
};

/// A pointer over time: the objects that it has entered, pressed and drags.
class PointerTrack {
public:
    /// `first` outlives this track, as a finger leaves between two taps. Without it, each click counts for itself.
    PointerTrack(Pointers& pointers, int id, std::optional<FirstClick>* first) : pointers(pointers), first(first) {
        event.pointer = id;
    }
    /// A pointer that is led by code asks no filter, does not count as a user's press, and leaves the selection alone.
    static PointerTrack ByCode(Pointers& pointers, int id) {
        PointerTrack track(pointers, id, nullptr);
        track.byCode = true;
        return track;
    }

    int Id() const { return event.pointer; }
    void Step(const PointerSample& sample);
    /// Lets go of what the pointer holds, without a click.
    void LetGo();
    /// Leaves everything, and lets go of what the pointer holds without a click.
    void Leave();
    /// Leaves objects that were hidden, switched off or destroyed in this frame.
    void LeaveLost();
    /// Forgets objects that were destroyed while destroyed objects were being deleted, and that can't be told any more.
    void ForgetDead();

    std::optional<PointerHit> Under() const;

private:
    struct Press : PressTargets {
        bool held = false, dragging = false, useThreshold = true;
        /// `empty`: the press has met nothing. `moved`: the pointer has left the threshold since.
        bool empty = false, moved = false;
        /// `second`: this may become the second click of a double click. `unheard`: something that would hear of
        /// another press does not hear of this one.
        bool second = false, unheard = false;
        /// What is no longer selected once this has become a click.
        Ref<Object> deselects;
        glm::vec2 position{0};
        glm::vec3 point{0};
        Ref<Camera> camera;
        /// As they were at first: a target that hides, or gives way to a drag, is left out above.
        PressTargets met;
    };

    void Place(const PointerSample& sample);
    void Hover();
    void Down(MouseButton button);
    bool IsSoonAfterFirst(MouseButton button) const;
    void LeaveToFirst(Press& press) const;
    void Move(MouseButton button);
    void BeginDrag(MouseButton button);
    void Up(MouseButton button, bool withClick = true);
    Object* ClickedBy(const Press& press) const;
    PointerEvent EventFor(MouseButton button) const;
    Press& PressOf(MouseButton button) { return presses[static_cast<size_t>(button)]; }

    Pointers& pointers;
    std::optional<FirstClick>* first;
    bool byCode = false;
    PointerEvent event;
    /// A tracked ray's place in the world, and how far along the ray it is.
    glm::vec3 point{0};
    float reach = 10;
    bool placed = false;
    /// A listener has ended this pointer's stay in the middle of a step.
    bool left = false;
    /// The object that may be entered and pressed: the one that was hit, unless the filter refuses it.
    Ref<Object> over;
    std::vector<Listener<PointerHover>> entered;
    std::array<Press, 3> presses;
};

} // namespace lumora
