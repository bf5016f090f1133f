#pragma once

#include "engine/graphics/Camera.h"
#include "engine/scene/Input.h"
#include "engine/scene/Object.h"

namespace lumora {

/// The numbers of pointers, which never change. Touches count from 0, tracked rays from 1000.
namespace PointerId {
inline constexpr int Mouse = -1, Pen = -2, Gaze = -100, Fader = -101, Replay = -102, Keys = -103, FirstRay = 1000;
}

/// The object under a pointer.
struct PointerHit {
    Ref<Object> object;
    glm::vec3 point{0};
    /// From the pointer's origin; 0 on the screen's own interface.
    float distance = 0;
    /// The canvas to which the object belongs; none for shapes in the world.
    Ref<Object> canvas;
    Ref<Camera> camera;
    /// What lies higher comes first: by the layer of the drawing order, then the order, then the place in the tree.
    int sortingLayer = 0, order = 0, sequence = 0;
    /// The object lies over the whole view, whatever its distance.
    bool onScreen = false;
    /// The object stands in the world, but is drawn among those on the screen.
    bool amongScreens = false;
    /// The object hides everything behind it, whatever the order.
    bool solid = false;
};

struct PointerEvent {
    int pointer = PointerId::Mouse;
    MouseButton button = MouseButton::Left;
    /// Pixels from the lower left. A tracked ray has the place where its hit is seen.
    glm::vec2 position{0}, pressPosition{0}, delta{0};
    /// Notches; only for OnPointerScroll.
    glm::vec2 scroll{0};
    /// The pointer's ray. Its direction is zero where no main camera sees the screen's point.
    Ray ray;
    /// Whether this is the second click of a double click, or its press. Many people click everything twice: whatever
    /// the next click would undo ignores it.
    bool second = false;
    /// What the pointer is on now, which may be something else than the listener.
    PointerHit hit;
    Ref<Camera> pressCamera, enterCamera;
    /// The laser, hand or head that a tracked ray comes from.
    Ref<Object> source;
    /// A listener may set it to false in OnPotentialDrag: the drag then begins with the first movement.
    bool useDragThreshold = true;
};

// A component implements the roles that it wants to hear of, and hears of them while it is active and enabled. Entering
// a child enters every ancestor that listens, the innermost first; a press, a click and a drag go to the nearest
// listener at or above the object that was hit. A listener that is hidden, switched off or destroyed meanwhile gets its
// exit at the end of that frame, and nothing more.
//
// The second click of a double click belongs to what took the first one. What the first click has brought under the
// pointer, such as a panel's button or the film that it has opened, does not hear of the second.

class PointerHover {
public:
    virtual void OnPointerEnter(PointerEvent&) {}
    virtual void OnPointerExit(PointerEvent&) {}
    /// Called each frame while the pointer is on the object.
    virtual void OnPointerMove(PointerEvent&) {}

protected:
    ~PointerHover() = default;
};
class PointerPress {
public:
    virtual void OnPointerDown(PointerEvent&) {}
    /// Called wherever the pointer is released, and when a drag of something else begins.
    virtual void OnPointerUp(PointerEvent&) {}

protected:
    ~PointerPress() = default;
};
class PointerClick {
public:
    /// Called when the pointer is released on the same listener on which it was pressed, with no drag between.
    virtual void OnPointerClick(PointerEvent&) = 0;

protected:
    ~PointerClick() = default;
};
class PointerDrag {
public:
    /// Called with the press, before anything has moved.
    virtual void OnPotentialDrag(PointerEvent&) {}
    virtual void OnBeginDrag(PointerEvent&) {}
    /// Called in each frame in which the pointer has moved.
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
/// Stands beside a PointerClick that passes clicks on to others, or swallows them.
class ClickRelay {
public:
    /// The object that a click would reach; null when a click would do nothing. Keys select that object.
    virtual Object* Clickable() const = 0;

protected:
    ~ClickRelay() = default;
};
/// Stands on things that take each other's place under a pointer, such as a tour's own "play" and "pause". There, the
/// second click of a double click goes to the one that has come.
class TakesTurns {
protected:
    virtual ~TakesTurns() = default;
};
/// Keys go to the listener of the selected object.
class KeyListener {
public:
    virtual void OnSelect() {}
    virtual void OnDeselect() {}
    /// Called for Enter, or a gamepad's south button.
    virtual void OnSubmit() {}
    /// Called for an arrow key or the stick, with 1 for a step to the right or up. True: the listener has used the
    /// step, and the selection stays.
    virtual bool OnMove(glm::ivec2) { return false; }
    /// True: Tab moves within the object, and the selection stays.
    virtual bool KeepsTab() const { return false; }
    /// Whether keys may select the object now.
    virtual bool TakesKeys() const { return true; }

protected:
    ~KeyListener() = default;
};
/// Stands on an object with many equal parts, such as a strip of small pictures. When it is long, Tab goes on behind it
/// after a single step, and arrows go from part to part.
class KeyRow {
public:
    virtual bool IsLong() const = 0;

protected:
    ~KeyRow() = default;
};
/// Stands on a field that stays selected while its user drags the view: who looks around for an answer goes on typing.
class KeptWhileLooking {
protected:
    ~KeptWhileLooking() = default;
};
/// Stands on an open list, which arrows don't leave.
class KeyList {
protected:
    ~KeyList() = default;
};
/// Keeps the selection where it is when this object, or one below it, is pressed: for an on-screen keyboard.
class SelectionKeeper {
protected:
    virtual ~SelectionKeeper() = default;
};

} // namespace lumora
