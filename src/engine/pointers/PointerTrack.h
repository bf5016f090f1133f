#pragma once

#include "engine/pointers/Listeners.h"
#include "engine/pointers/Pointers.h"

#include <array>

namespace lumora {

/// What a pointer says in one frame.
struct PointerSample {
    /// Pixels; none for a tracked ray.
    std::optional<glm::vec2> position;
    Ray ray;
    std::optional<PointerHit> hit;
    std::array<ButtonState, 3> buttons;
    glm::vec2 scroll{0};
    Ref<Object> source;
};

/// One pointer over time: what it has entered, pressed and drags.
class PointerTrack {
public:
    /// What is done by code asks no filter, is no press of a user's, and leaves the selection alone.
    PointerTrack(Pointers& pointers, int id, bool byCode = false) : pointers(pointers), byCode(byCode) {
        event.pointer = id;
    }

    int Id() const { return event.pointer; }
    void Step(const PointerSample& sample);
    /// Lets go of what it holds, without a click.
    void LetGo();
    /// Leaves everything and lets go of what it holds, without a click.
    void Leave();
    /// Ends what it has with things that were hidden, switched off or destroyed in this frame.
    void LeaveLost();
    /// Forgets what was destroyed while the dead were buried, and can't be told any more.
    void ForgetDead();

    std::optional<PointerHit> Under() const;

private:
    struct Press {
        bool held = false, dragging = false, useThreshold = true;
        /// It met nothing, and has stayed within the threshold.
        bool empty = false;
        glm::vec2 position{0};
        glm::vec3 point{0};
        Ref<Camera> camera;
        /// Who was told of the press, who would be clicked, who would be dragged.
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
    /// What may be entered and pressed: the hit, unless it is refused.
    Ref<Object> over;
    std::vector<Listener<PointerHover>> entered;
    std::array<Press, 3> presses;
};

} // namespace lumora
