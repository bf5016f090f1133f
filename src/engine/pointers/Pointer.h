#pragma once

#include "engine/base/Event.h"
#include "engine/graphics/Camera.h"
#include "engine/scene/Input.h"
#include "engine/scene/Object.h"

#include <functional>
#include <optional>
#include <string_view>
#include <vector>

namespace lumora {

/// Numbers of pointers; each keeps its own for good. Touches count from 0, tracked rays from 1000.
namespace PointerId {
inline constexpr int Mouse = -1, Gaze = -100, Fader = -101, Replay = -102, FirstRay = 1000;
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
};

struct PointerEvent {
    int pointer = PointerId::Mouse;
    MouseButton button = MouseButton::Left;
    /// Pixels from the lower left. A tracked ray has the place where its hit is seen.
    glm::vec2 position{0}, pressPosition{0}, delta{0};
    /// Notches; only for OnPointerScroll.
    glm::vec2 scroll{0};
    Ray ray;
    PointerHit hit;
    Ref<Camera> pressCamera, enterCamera;
    /// The laser, hand or head that a tracked ray comes from.
    Ref<Object> source;
    /// A listener may set it to false in OnPotentialDrag: the drag then begins with the first movement.
    bool useDragThreshold = true;
};

// A component takes on the roles that it wants to hear of. Entering a child enters every ancestor that listens; a press
// and a click go to the nearest listener at or above what was hit.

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
    virtual void OnPotentialDrag(PointerEvent&) {}
    virtual void OnBeginDrag(PointerEvent&) {}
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

protected:
    ~KeyListener() = default;
};

/// Finds what a pointer touches: the shapes of the world, the canvases of the interface.
class PointerCaster {
public:
    virtual ~PointerCaster() = default;
    /// `position` is set for pointers on the screen; tracked rays have the ray only.
    virtual void Cast(const Ray& ray, std::optional<glm::vec2> position, std::vector<PointerHit>& hits) = 0;
};

/// One system for mouse, touch, pen, rays, gaze and replayed clicks.
class Pointers {
public:
    /// Puts itself into the world's Pointers stage; ends with this.
    Pointers();
    ~Pointers();
    static Pointers& Get();

    /// Moves a tracked ray; called each frame while it exists.
    void SetRay(int pointer, const Ray& ray, bool pressed, Object* source = nullptr);
    void RemoveRay(int pointer);

    /// Which of the screen's own pointers take part; all do at first.
    void Allow(bool mouse, bool touch);
    bool MouseAllowed() const;
    /// Asked before anything is entered or pressed: a guide's lock, an open dialog.
    std::function<bool(const PointerEvent&)> filter;

    /// What a pointer is on now, the topmost thing; none where there is nothing.
    std::optional<PointerHit> Under(int pointer) const;
    /// Whether it is on a canvas.
    bool OverInterface(int pointer = PointerId::Mouse) const;
    /// Everything at a point of the screen, or along a ray, topmost first.
    std::vector<PointerHit> AllAt(glm::vec2 position) const;
    std::vector<PointerHit> AllAlong(const Ray& ray) const;

    /// A whole click by code: enter, down, up, click and exit.
    void Click(Object& target, int pointer = PointerId::Replay);
    /// One event by code; false when nothing at or above the target listens.
    bool SendEnter(Object& target, PointerEvent event);
    bool SendExit(Object& target, PointerEvent event);
    bool SendDown(Object& target, PointerEvent event);
    bool SendUp(Object& target, PointerEvent event);
    bool SendClick(Object& target, PointerEvent event);

    /// The object that keys go to.
    Object* Selected() const;
    void Select(Object* object);

    float dragThreshold = 10;

    /// A press or a click that met nothing at all.
    Event<const PointerEvent&> onEmptyPress, onEmptyClick;
    /// Any press, whatever it met.
    Event<const PointerEvent&> onPress;

    void AddCaster(PointerCaster& caster);
    void RemoveCaster(PointerCaster& caster);

private:
    struct State;
    std::unique_ptr<State> state;
};

} // namespace lumora
