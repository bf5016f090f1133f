#pragma once

#include "engine/base/Pending.h"
#include "engine/base/Ref.h"

#include <coroutine>
#include <exception>
#include <functional>
#include <memory>
#include <utility>

namespace lumora {

class Component;
namespace detail {
struct RoutineRun;
}

/// What a routine waits for. `ready` is asked once a frame; null means "the next frame".
struct Wait {
    std::function<bool()> ready;
    bool atEndOfFrame = false;
    /// The wait is over already: the routine goes on without a pause.
    bool over = false;
};

Wait NextFrame();
Wait Frames(int count);
/// Waits this many seconds of game time.
Wait Seconds(double seconds);
/// Waits this many seconds of real time, also while the game stands still.
Wait RealSeconds(double seconds);
/// Waits until the finished picture of this frame can be read.
Wait EndOfFrame();
/// Waits until the condition is met. It is asked at once and then each frame: when it is met already, the routine does
/// not pause.
Wait Until(std::function<bool()> condition);
/// Waits until the condition is met, but no longer than this many real seconds.
Wait Until(std::function<bool()> condition, double limit);

/// Work that goes on over many frames. Write one as a function that returns Routine and waits with `co_await`: for a
/// Wait, for another Routine (which starts at once) or for a Pending answer. Put whatever must be undone into
/// destructors: a stopped routine never comes back from its wait. A routine that waits for another component's routine
/// gets an error when that component is destroyed.
class Routine {
public:
    struct promise_type;
    using Handle = std::coroutine_handle<promise_type>;

    Routine() = default;
    Routine(Routine&& other) noexcept : handle(std::exchange(other.handle, {})) {}
    Routine& operator=(Routine&& other) noexcept {
        std::swap(handle, other.handle);
        return *this;
    }
    ~Routine() {
        if (handle) handle.destroy();
    }

private:
    friend struct detail::RoutineRun;
    explicit Routine(Handle handle) : handle(handle) {}
    Handle handle;

    struct AwaitRoutine;
    struct AwaitWait {
        Wait wait;
        bool await_ready() const { return false; }
        bool await_suspend(Handle self);
        void await_resume() {}
    };
    template <class T> struct AwaitPending {
        Pending<T> pending;
        bool await_ready() const { return false; }
        bool await_suspend(Handle self) {
            Wait wait{.ready = [answer = &pending] { return answer->Ready(); }, .over = pending.Ready()};
            return AwaitWait{std::move(wait)}.await_suspend(self);
        }
        T await_resume() { return pending.Take(); }
    };
};

struct Routine::AwaitRoutine {
    Routine inner;
    std::exception_ptr error;
    bool await_ready() { return !inner.handle; }
    bool await_suspend(Handle outer);
    void await_resume();
};

struct Routine::promise_type {
    promise_type() = default;
    /// For a method of a component, or a function whose first parameter is one: the routine ends with that component.
    template <class... Arguments> promise_type(const Component& component, const Arguments&...) { SetHost(component); }
    void SetHost(const Component& component);

    Routine get_return_object() { return Routine(Handle::from_promise(*this)); }
    std::suspend_always initial_suspend() noexcept { return {}; }
    std::suspend_always final_suspend() noexcept { return {}; }
    void return_void() {}
    void unhandled_exception() { error = std::current_exception(); }

    AwaitWait await_transform(Wait wait) { return {std::move(wait)}; }
    AwaitRoutine await_transform(Routine routine) { return {std::move(routine)}; }
    template <class T> AwaitPending<T> await_transform(Pending<T> pending) { return {std::move(pending)}; }

    detail::RoutineRun* run = nullptr;
    /// The routine that waits for this one, and how it waits.
    Handle outer;
    AwaitRoutine* awaiter = nullptr;
    std::exception_ptr error;
    std::optional<Ref<const Component>> host;
};

/// A routine that was started. Copies refer to the same one; dropping them does not stop it.
class RoutineHandle {
public:
    RoutineHandle() = default;
    bool Running() const;
    /// Stops the routine: it takes no further step and does not complete. When called from the routine's own step, that
    /// step still runs to its next wait.
    void Stop();

private:
    friend class Component;
    explicit RoutineHandle(std::shared_ptr<detail::RoutineRun> run) : run(std::move(run)) {}
    std::shared_ptr<detail::RoutineRun> run;
};

} // namespace lumora
