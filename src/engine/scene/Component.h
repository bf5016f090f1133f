#pragma once

#include "engine/base/Ref.h"
#include "engine/scene/Routine.h"

#include <functional>
#include <string_view>
#include <type_traits>
#include <utility>

namespace lumora {

class Component;
class Object;
class RoutineList;
class StepLists;

/// What the world knows about a class of components.
struct ComponentType {
    /// The class's own name, without its namespace: part of an interface object's identity between devices.
    std::string_view name;
    /// Types with a lower order take their steps first; a class sets it with `static constexpr int updateOrder`.
    int order = 0;
    bool hasFixedUpdate = false, hasUpdate = false, hasLateUpdate = false;

    template <class T> static const ComponentType& Of();
};

/// A piece of behaviour on an object. The callbacks are public in every class and in this order: Awake, OnEnable,
/// Start, then the steps of each frame, OnDisable, OnDestroy. Awake and OnEnable run inside the call that adds the
/// component when its object is active in the scene, else inside the call that first activates the object. When a
/// component hides itself in one of them, OnDisable follows after that callback has returned.
class Component : public Referable {
public:
    virtual ~Component();

    virtual void Awake() {}
    virtual void OnEnable() {}
    /// Called once, before the first step, after every component made in the same frame is awake.
    virtual void Start() {}
    /// Called 50 times a second of game time.
    virtual void FixedUpdate() {}
    virtual void Update() {}
    virtual void LateUpdate() {}
    virtual void OnDisable() {}
    /// The object and its other components can still be used here.
    virtual void OnDestroy() {}
    /// A child of the object came, left or moved among its siblings.
    virtual void OnChildrenChanged() {}
    /// The program's own events, for every component that is awake.
    virtual void OnPause(bool) {}
    virtual void OnFocus(bool) {}
    virtual void OnQuit() {}

    Object& GetObject() const { return *object; }
    const ComponentType& Type() const { return *type; }
    template <class T> T* Get() const;

    bool Enabled() const { return enabled; }
    void SetEnabled(bool on);
    bool ActiveAndEnabled() const;
    /// Ends this component alone; its object stays.
    void Destroy();
    bool IsDestroyed() const { return destroyed; }

    /// The first step runs before this returns, so the routine may be over then. On a hidden object nothing starts.
    /// A lambda is kept for as long as its routine; parameters of a routine are taken by value.
    RoutineHandle StartRoutine(std::function<Routine()> body);
    RoutineHandle StartRoutine(Routine routine);
    void StopRoutines();
    /// Calls `action` after this many seconds of game time, unless the component is hidden or gone by then.
    RoutineHandle After(double seconds, std::function<void()> action);

private:
    friend class Object;
    friend class RoutineList;
    friend class StepLists;
    friend class World;
    friend struct detail::RoutineRun;

    void Settle();
    void MarkDestroyed();
    void Call(void (Component::*callback)(), const char* name);
    void LogError(const char* callback) const;
    RoutineHandle Start(std::function<Routine()> body, Routine routine);
    bool TakesSteps() const { return running && started && !destroyed; }

    Object* object = nullptr;
    const ComponentType* type = nullptr;
    /// Rises with each new component: those made first take their steps first.
    unsigned number = 0;
    /// How many routines of this component have not ended.
    int routines = 0;
    bool enabled = true, destroyed = false;
    /// Which callbacks the component has had: Awake, OnEnable without OnDisable, Start.
    bool awake = false, running = false, started = false;
    bool settling = false, listed = false;
};

namespace detail {
void DestroySecondInstance(Component& component);
[[noreturn]] void TellThatNoneIsThere(std::string_view name);
template <class T> constexpr std::string_view ClassName();
} // namespace detail

/// For a component that exists only once: the first instance wins, a later one destroys its own object. `void Awake()
/// override { if (!Claim(*this)) return; ... }`
template <class T> class Singleton {
public:
    /// Null before the instance is awake and after its end.
    static T* Instance() { return instance.Get(); }
    /// The instance, where there has to be one.
    static T& The() {
        if (T* one = instance.Get()) return *one;
        detail::TellThatNoneIsThere(detail::ClassName<T>());
    }

protected:
    static bool Claim(T& self) {
        if (instance && instance.Get() != &self) {
            detail::DestroySecondInstance(self);
            return false;
        }
        instance = &self;
        return true;
    }

private:
    static inline Ref<T> instance;
};

namespace detail {
template <class T> constexpr std::string_view ClassName() {
    std::string_view name = __PRETTY_FUNCTION__;
    name = name.substr(name.find("T = ") + 4);
    name = name.substr(0, name.find_last_of(']'));
    size_t colon = name.rfind("::");
    return colon == std::string_view::npos ? name : name.substr(colon + 2);
}
template <class T> constexpr int UpdateOrder() {
    if constexpr (requires { T::updateOrder; })
        return T::updateOrder;
    else
        return 0;
}
template <class Method> constexpr bool IsOverridden(Method) { return !std::is_same_v<Method, void (Component::*)()>; }
} // namespace detail

template <class T> const ComponentType& ComponentType::Of() {
    static_assert(
        requires { &T::FixedUpdate, &T::Update, &T::LateUpdate; }, "a component's callbacks are public");
    static constexpr ComponentType type{detail::ClassName<T>(), detail::UpdateOrder<T>(),
                                        detail::IsOverridden(&T::FixedUpdate), detail::IsOverridden(&T::Update),
                                        detail::IsOverridden(&T::LateUpdate)};
    return type;
}

} // namespace lumora
