#pragma once

#include "engine/base/Event.h"
#include "engine/pointers/Pointer.h"

#include <functional>
#include <memory>
#include <optional>
#include <vector>

namespace lumora {

/// Finds what a pointer touches: the shapes of the world, the canvases of the interface.
class PointerCaster {
public:
    virtual ~PointerCaster() = default;
    /// `position` is set for pointers on the screen; tracked rays have the ray only.
    virtual void Cast(const Ray& ray, std::optional<glm::vec2> position, std::vector<PointerHit>& hits) = 0;
    /// Where the middle of an object is seen, if this caster can hit it: keys move the selection by these places. Also
    /// when something else hides it there.
    virtual std::optional<glm::vec2> Middle(const Object&) const { return {}; }
};

/// One system for mouse, touch, pen, rays, gaze and replayed clicks.
class Pointers {
public:
    /// Puts itself into the world's Pointers stage; ends with this. Colliders are found from the start.
    Pointers();
    ~Pointers();
    static Pointers& Get();
    static bool Exists();

    /// Moves a tracked ray; called each frame while it exists.
    void SetRay(int pointer, const Ray& ray, bool pressed, Object* source = nullptr);
    /// It leaves everything at once; what it holds is let go without a click.
    void RemoveRay(int pointer);
    /// It goes through all that lies on other layers; none: it meets everything again.
    void KeepRayToLayer(int pointer, std::optional<int> layer);
    /// What it holds is let go without a click, as when a drag begins; it stays where it is.
    void LetGo(int pointer);

    /// Which of the screen's own pointers take part; all do at first. One that is switched off leaves everything.
    void Allow(bool mouse, bool touch);
    /// Off: they meet only what lies over the screen, where no ray comes.
    bool screenReachesWorld = true;
    /// Whether keys and gamepad move and press the selection.
    bool keysAllowed = true;
    /// Whether an arrow selects something when nothing is selected. Off where arrows turn the view; Tab always does.
    bool arrowsBegin = true;
    /// Asked before anything is entered, pressed, scrolled or selected with keys: a guide's lock, an open dialog. What
    /// it refuses is left, and blocks what lies behind it.
    std::function<bool(const PointerEvent&)> filter;

    /// What a pointer is on now, the topmost thing; none where there is nothing.
    std::optional<PointerHit> Under(int pointer) const;
    /// Whether it is on a canvas.
    bool OverInterface(int pointer = PointerId::Mouse) const;
    /// Everything at a point of the screen, or along a ray, topmost first.
    std::vector<PointerHit> AllAt(glm::vec2 position) const;
    std::vector<PointerHit> AllAlong(const Ray& ray) const;
    /// Where the middle of something is seen that can be hit, if it is in view.
    std::optional<glm::vec2> MiddleOf(const Object& object) const;

    /// A whole click by code: enter, down, up, click and exit. The filter is not asked.
    void Click(Object& target, int pointer = PointerId::Replay);
    /// One event by code, to the nearest listener; false when nothing at or above the target listens.
    bool SendEnter(Object& target, PointerEvent event);
    bool SendExit(Object& target, PointerEvent event);
    bool SendDown(Object& target, PointerEvent event);
    bool SendUp(Object& target, PointerEvent event);
    bool SendClick(Object& target, PointerEvent event);

    /// The object that keys go to. A press elsewhere selects nothing.
    Object* Selected() const;
    void Select(Object* object);

    float dragThreshold = 10;

    /// A press or a click that met nothing at all. A drag is no click.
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
