/*
 * Takes a component through its callbacks and its end. SetEnabled here, and Object when a
 * component is attached or its object is shown or hidden, call Settle, which compares flags with
 * the present state and sends what is due. Destroy marks the component and queues it in the
 * world's list, so its memory outlives the call. Routines live in the world's list too; the
 * component holds just their count.
 */
#include "engine/scene/Component.h"

#include "engine/base/Log.h"
#include "engine/scene/WorldState.h"

namespace lumora {

Component::~Component() = default;

void Component::SetEnabled(bool on) {
    enabled = on;
    Settle();
}

bool Component::ActiveAndEnabled() const { return enabled && !destroyed && object && object->activeInScene; }

/// Calls OnEnable, OnDisable and the others until they match the component's present state. A callback may change that
/// state again, or even destroy the component.
void Component::Settle() {
    // A callback that calls SetEnabled lands here again and returns at once; the loop of the outer
    // call then sees the change.
    if (!object || settling) return;
    settling = true;
    StepLists& steps = World::Get().state->steps;
    while (!destroyed) {
        // Awake asks only for an active object: a disabled component wakes too and gets OnEnable
        // once it is enabled.
        if (object->activeInScene && !awake) {
            awake = true;
            Call(&Component::Awake, "Awake");
        } else if (ActiveAndEnabled() && !running) {
            running = true;
            Call(&Component::OnEnable, "OnEnable");
            steps.Add(*this);
        } else if (!ActiveAndEnabled() && running) {
            running = false;
            steps.Remove();
            Call(&Component::OnDisable, "OnDisable");
        } else {
            break;
        }
    }
    settling = false;
}

// An exception ends here, so Settle always gets to reset `settling`; left true, it would block
// every later callback.
void Component::Call(void (Component::*callback)(), const char* name) {
    try {
        (this->*callback)();
    } catch (...) {
        LogError(name);
    }
}

void Component::LogError(const char* callback) const {
    Log::Caught(fmt::format("{}.{}", type->name, callback), object->ScenePath());
}

void Component::Destroy() {
    if (destroyed) return;
    MarkDestroyed();
    World::State& world = *World::Get().state;
    world.deadComponents.push_back(this);
    world.steps.Remove();
    StopRoutines();
}

// Object calls this directly for components that are buried with their object and so need no place
// in deadComponents.
void Component::MarkDestroyed() {
    destroyed = true;
    Forget();
}

RoutineHandle Component::StartRoutine(std::function<Routine()> body) { return Start(std::move(body), {}); }
RoutineHandle Component::StartRoutine(Routine routine) { return Start({}, std::move(routine)); }

// One of the two arguments is empty. A disabled component may start routines, as long as its
// object is active.
RoutineHandle Component::Start(std::function<Routine()> body, Routine routine) {
    if (destroyed || !object->activeInScene) {
        Log::Warning("[Component.StartRoutine] {} on \"{}\" is hidden: its routine does not start", type->name,
                     object->ScenePath());
        return {};
    }
    return RoutineHandle(World::Get().state->routines.Start(*this, std::move(body), std::move(routine)));
}

void Component::StopRoutines() {
    if (routines > 0) World::Get().state->routines.StopAll(*this);
}

static Routine CallLater(double seconds, std::function<void()> action) {
    co_await Seconds(seconds);
    action();
}

RoutineHandle Component::After(double seconds, std::function<void()> action) {
    return StartRoutine(CallLater(seconds, std::move(action)));
}

void detail::DestroySecondInstance(Component& component) {
    std::string_view name = component.Type().name;
    Log::Error("[{0}] There can only be one instance of {0} in the scene. Destroying this instance.", name);
    component.GetObject().Destroy();
}

void detail::TellThatNoneIsThere(std::string_view name) {
    throw std::logic_error(fmt::format("There is no {} in the scene", name));
}

} // namespace lumora
