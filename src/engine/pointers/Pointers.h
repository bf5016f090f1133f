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
    /// Where the middle of an object is seen, if this caster can hit it: keys move the selection by these places.
    /// Answers also when something else hides the object there.
    virtual std::optional<glm::vec2> Middle(const Object&) const { return {}; }
    /// How large the object is seen, in pixels: without a size, it counts as a point.
    virtual glm::vec2 SeenSize(const Object&) const { return {0, 0}; }
};

/// The pointer system, for mouse, touch, pen, rays, gaze and replayed clicks.
class Pointers {
public:
    /// Takes its steps in the world's Pointers stage for as long as this lives. Colliders are found from the start.
    Pointers();
    ~Pointers();
    static Pointers& Get();
    static bool Exists();

    /// Moves a tracked ray; called each frame while it exists.
    void SetRay(int pointer, const Ray& ray, bool pressed, Object* source = nullptr);
    /// Ends a ray: it leaves everything at once, and lets go of what it holds without a click.
    void RemoveRay(int pointer);
    /// Makes a ray meet only things on this layer; none: the ray meets everything again.
    void KeepRayToLayer(int pointer, std::optional<int> layer);
    /// Lets go of what the pointer holds, without a click, as when a drag begins. The pointer stays where it is.
    void LetGo(int pointer);

    /// Chooses which of the screen's own pointers take part; all do at first. A pointer that is switched off leaves
    /// everything.
    void Allow(bool mouse, bool touch);
    /// Off: the screen's pointers meet only the canvases over the screen, which rays can't reach.
    bool screenReachesWorld = true;
    /// Whether keys and gamepad move and press the selection.
    bool keysAllowed = true;
    /// Whether an arrow key selects something when nothing is selected. Off where arrows turn the view; Tab always
    /// does.
    bool arrowsBegin = true;
    /// Asked before anything is entered, pressed, scrolled or selected with keys: for a guide's lock or an open dialog.
    /// The pointer leaves an object that is refused, and the object still blocks what lies behind it.
    std::function<bool(const PointerEvent&)> filter;
    /// Whether keys would reach the object now, if it were selected.
    bool KeysReach(Object& object) const;

    /// The topmost object under the pointer; none where there is nothing.
    std::optional<PointerHit> Under(int pointer) const;
    /// Whether the pointer is on a canvas.
    bool OverInterface(int pointer = PointerId::Mouse) const;
    /// Everything at a point of the screen, or along a ray, topmost first.
    std::vector<PointerHit> AllAt(glm::vec2 position) const;
    std::vector<PointerHit> AllAlong(const Ray& ray) const;
    /// Where the middle of an object is seen, if it is in view and can be hit.
    std::optional<glm::vec2> MiddleOf(const Object& object) const;
    glm::vec2 SizeOf(const Object& object) const;

    /// Makes a whole click by code: enter, down, up, click and exit. The filter is not asked.
    void Click(Object& target, int pointer = PointerId::Replay);
    /// Send a single event by code, to the nearest listener. False when nothing at or above the target listens.
    bool SendEnter(Object& target, PointerEvent event);
    bool SendExit(Object& target, PointerEvent event);
    bool SendDown(Object& target, PointerEvent event);
    bool SendUp(Object& target, PointerEvent event);
    bool SendClick(Object& target, PointerEvent event);

    /// The object that keys go to. A press elsewhere selects nothing.
    Object* Selected() const;
    void Select(Object* object);
    /// Makes Tab begin anew in an object that is shown again, so that the same keys always lead to the same place.
    void BeginKeysAnewIn(Object& object);
    /// The same for an object in which the selection need not have been yet.
    void BeginKeysIn(Object& object);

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
