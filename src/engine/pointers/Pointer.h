#pragma once

#include "engine/graphics/Camera.h"
#include "engine/scene/Input.h"
#include "engine/scene/Object.h"

namespace lumora {

/// Numbers of pointers; each keeps its own for good. Touches count from 0, tracked rays from 1000.
namespace PointerId {
inline constexpr int Mouse = -1, Pen = -2, Gaze = -100, Fader = -101, Replay = -102, Keys = -103, FirstRay = 1000;
}

/// What lies under a pointer.
struct PointerHit {
    Ref<Object> object;
    glm::vec3 point{0};
    /// From the pointer's origin; 0 on the screen's own interface.
    float distance = 0;
    /// The canvas it belongs to; none for shapes in the world.
    Ref<Object> canvas;
    Ref<Camera> camera;
    /// Higher ones lie over lower ones: layer of the drawing order, order, place in the tree.
    int sortingLayer = 0, order = 0, sequence = 0;
    /// Lies over the whole view, whatever the distance.
    bool onScreen = false;
    /// Hides what lies behind it, whatever the order.
    bool solid = false;
};

struct PointerEvent {
    int pointer = PointerId::Mouse;
    MouseButton button = MouseButton::Left;
    /// Pixels from the lower left. A tracked ray has the place where its hit is seen.
    glm::vec2 position{0}, pressPosition{0}, delta{0};
    /// Notches; only for OnPointerScroll.
    glm::vec2 scroll{0};
    /// Its direction is zero where no main camera sees the screen's point.
    Ray ray;
    /// What the pointer is on now, which may be something else than the listener.
    PointerHit hit;
    Ref<Camera> pressCamera, enterCamera;
    /// The laser, hand or head that a tracked ray comes from.
    Ref<Object> source;
    /// A listener may set it to false in OnPotentialDrag: the drag then begins with the first movement.
    bool useDragThreshold = true;
};

// A component takes on the roles that it wants to hear of, while it is active and enabled. Entering a child enters
// every ancestor that listens, the innermost first; a press, a click and a drag go to the nearest listener at or above
// what was hit. Who is hidden, switched off or destroyed meanwhile gets its exit at the end of that frame, and nothing
// more.

class PointerHover {
public:
    virtual void OnPointerEnter(PointerEvent&) {}
    virtual void OnPointerExit(PointerEvent&) {}
    /// Each frame while it is entered.
    virtual void OnPointerMove(PointerEvent&) {}

protected:
    ~PointerHover() = default;
};
class PointerPress {
public:
    virtual void OnPointerDown(PointerEvent&) {}
    /// Wherever it is released; also when a drag of something else begins.
    virtual void OnPointerUp(PointerEvent&) {}

protected:
    ~PointerPress() = default;
};
class PointerClick {
public:
    /// Released on the same listener on which it was pressed, with no drag between.
    virtual void OnPointerClick(PointerEvent&) = 0;

protected:
    ~PointerClick() = default;
};
class PointerDrag {
public:
    /// With the press, before anything has moved.
    virtual void OnPotentialDrag(PointerEvent&) {}
    virtual void OnBeginDrag(PointerEvent&) {}
    /// Each frame in which the pointer has moved.
    virtual void OnDrag(PointerEvent&) = 0;
    virtual void OnEndDrag(PointerEvent&) {}

protected:
    ~PointerDrag() = default;
};
class PointerScroll {
public:
    virtual void OnPointerScroll(PointerEvent&) = 0;

protected:
    ~PointerScroll() = default;
};
/// Keys go to the selected object's listener.
class KeyListener {
public:
    virtual void OnSelect() {}
    virtual void OnDeselect() {}
    /// Enter, or a gamepad's south button.
    virtual void OnSubmit() {}
    /// An arrow key or the stick, one step to the right or up being 1. True: it is used up, and the selection stays.
    virtual bool OnMove(glm::ivec2) { return false; }
    /// True: Tab moves within it, and the selection stays.
    virtual bool KeepsTab() const { return false; }
    /// Whether keys may select it now.
    virtual bool TakesKeys() const { return true; }

protected:
    ~KeyListener() = default;
};
/// A press on or below it leaves the selection as it is: an on-screen keyboard.
class SelectionKeeper {
protected:
    virtual ~SelectionKeeper() = default;
};

} // namespace lumora
