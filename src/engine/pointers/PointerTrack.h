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

/// A pointer over time: the objects that it has entered, pressed and drags.
class PointerTrack {
public:
    /// A pointer `byCode` asks no filter, does not count as a user's press, and leaves the selection alone.
    PointerTrack(Pointers& pointers, int id, bool byCode = false) : pointers(pointers), byCode(byCode) {
        event.pointer = id;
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
    struct Press {
        bool held = false, dragging = false, useThreshold = true;
        /// The press has met nothing, and the pointer has stayed within the threshold since.
        bool empty = false;
        glm::vec2 position{0};
        glm::vec3 point{0};
        Ref<Camera> camera;
        /// The objects that were told of the press, that would be clicked, and that would be dragged.
        Ref<Object> down, click, drag;
    };

    void Place(const PointerSample& sample);
    void Hover();
    void Down(MouseButton button);
    void Move(MouseButton button);
    void BeginDrag(MouseButton button);
    void Up(MouseButton button, bool withClick = true);
    PointerEvent EventFor(MouseButton button) const;
    Press& PressOf(MouseButton button) { return presses[static_cast<size_t>(button)]; }

    Pointers& pointers;
    bool byCode;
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
