/*
 * Runs coroutines step by step until they end or are stopped. `leaf` is the innermost routine of a
 * run, and each promise's `outer` leads back to the one that waits for it; `co_await` either
 * stores a Wait in the run or adds a new leaf. Begin takes the first step, GoOn asks the wait in
 * later frames, and Finish destroys the coroutines. While `busy` is set, Stop only marks the run,
 * and Begin or GoOn finishes it afterwards.
 */
#include "engine/scene/Routine.h"

#include "engine/base/Clock.h"
#include "engine/base/Log.h"
#include "engine/scene/Object.h"
#include "engine/scene/Pace.h"
#include "engine/scene/RoutineList.h"

#include <stdexcept>

namespace lumora {

namespace {
/// Sums of frame times are a little off: without this, a wait of a second could take a frame more.
constexpr double Tolerance = 1e-6;

bool Over(double end, double now) {
    if (now < end) Pace::Expect(end - now);
    return now >= end;
}
} // namespace

Wait NextFrame() { return {}; }

Wait Frames(int count) {
    // Frames(2) in frame 10 is asked in frame 11, says no, and lets the routine go on in frame 12.
    // Each question stirs the pace, so that the counted frames come at once.
    auto ready = [last = Time::Frame() + count] {
        Pace::Stir();
        return Time::Frame() >= last;
    };
    return {.ready = ready, .over = count <= 0};
}

Wait Seconds(double seconds) {
    return {[end = Time::Now() + seconds - Tolerance] { return Over(end, Time::Now()); }};
}

Wait RealSeconds(double seconds) {
    return {[end = Time::Real() + seconds - Tolerance] { return Over(end, Time::UnscaledNow()); }};
}

Wait EndOfFrame() { return {.atEndOfFrame = true}; }

Wait Until(std::function<bool()> condition) {
    // An error from this first question reaches the caller; one from a later question ends the
    // routine in GoOn.
    if (condition()) return {.over = true};
    return {std::move(condition)};
}

Wait Until(std::function<bool()> condition, double limit) {
    // `late` also tells Pace when the limit is due. The routine is not told which of the two ended
    // the wait.
    return Until([condition = std::move(condition), late = RealSeconds(limit).ready] { return condition() || late(); });
}

void Routine::promise_type::SetHost(const Component& component) { host.emplace(component); }

bool Routine::AwaitWait::await_suspend(Handle self) {
    detail::RoutineRun& run = *self.promise().run;
    // A stopped routine must suspend even if its wait is over, or it would run on past the stop.
    if (wait.over && !run.stopped) return false;
    run.wait = std::move(wait);
    return true;
}

bool Routine::AwaitRoutine::await_suspend(Handle outer) {
    detail::RoutineRun& run = *outer.promise().run;
    if (run.stopped) return true;
    Handle handle = inner.handle;
    handle.promise().run = &run;
    handle.promise().outer = outer;
    handle.promise().awaiter = this;
    // Set before the inner routine runs, because a routine nested in it moves the leaf further
    // inward.
    run.leaf = handle;
    handle.resume(); // the inner routine takes its first step here
    if (run.stopped || !handle.done()) return true;
    run.leaf = outer;
    return false; // the inner routine is over already: the outer one goes on, without a deeper stack
}

void Routine::AwaitRoutine::await_resume() {
    if (inner.handle) error = inner.handle.promise().error;
    if (error) std::rethrow_exception(error);
}

bool RoutineHandle::Running() const { return run && !run->over && !run->stopped; }

void RoutineHandle::Stop() {
    if (run) run->Stop();
}

namespace detail {

void RoutineRun::Begin() {
    busy = true;
    owner->routines++;
    if (body) {
        try {
            routine = body();
        } catch (...) {
            owner->LogError("StartRoutine");
        }
    }
    leaf = routine.handle;
    if (leaf) {
        leaf.promise().run = this;
        Step();
    }
    busy = false;
    if (stopped || !leaf) Finish();
}

void RoutineRun::GoOn(bool atEndOfFrame) {
    // A routine takes one step a frame, and may take another at the frame's end.
    if (over || wait.atEndOfFrame != atEndOfFrame || (!atEndOfFrame && lastFrame == Time::Frame())) return;
    busy = true;
    try {
        if (!wait.ready) Pace::Stir(); // the routine has more to do
        if (!wait.ready || wait.ready()) Step();
    } catch (...) {
        owner->LogError("Until");
        stopped = true;
    }
    busy = false;
    if (stopped || !leaf) Finish();
}

void RoutineRun::Step() {
    wait = {};
    lastFrame = Time::Frame();
    while (leaf && !stopped) {
        leaf.resume();
        // The step may have moved `leaf` inward, so this asks the routine that waits now.
        if (stopped || !leaf.done()) return;
        leaf = leaf.promise().outer; // the outer routine goes on in the same step
    }
}

void RoutineRun::Stop() {
    if (over) return;
    stopped = true;
    if (!busy) Finish();
}

void RoutineRun::Finish() {
    // Set first, so that a destructor that calls Stop on this run finds it over already.
    over = true;
    leaf = {};
    owner->routines--;
    if (routine.handle && !stopped)
        if (auto& error = routine.handle.promise().error) {
            try {
                std::rethrow_exception(error);
            } catch (...) {
                owner->LogError("StartRoutine");
            }
        }
    { Routine ended = std::move(routine); }
    wait = {};
    // Cleared after the coroutine is gone, since destructors of its locals may still use what the
    // lambda captured.
    body = nullptr;
}

// Walks outward and keeps the last match, so the outermost routine with a destroyed host ends,
// with everything inside it. If A waits for B and B for C, and B's host is gone, B and C end and A
// gets the error in its next step.
void RoutineRun::LeaveDestroyed() {
    Routine::Handle first;
    for (Routine::Handle each = leaf; each; each = each.promise().outer)
        if (each.promise().host && !*each.promise().host) first = each;
    if (!first) return;
    leaf = first.promise().outer;
    if (!leaf) return Stop();
    Routine::AwaitRoutine& awaiter = *first.promise().awaiter;
    awaiter.error = std::make_exception_ptr(std::runtime_error("the component that it waited for was destroyed"));
    // The old wait may point into the coroutine that is destroyed below. An empty one lets the
    // outer routine go on at the next GoOn.
    wait = {};
    Routine ended = std::move(awaiter.inner);
}

} // namespace detail

std::shared_ptr<detail::RoutineRun> RoutineList::Start(Component& owner, std::function<Routine()> body,
                                                       Routine routine) {
    auto run = std::make_shared<detail::RoutineRun>();
    run->owner = &owner;
    run->body = std::move(body);
    run->routine = std::move(routine);
    runs.push_back(run);
    run->Begin();
    return run;
}

void RoutineList::StopAll(Component& owner) {
    for (size_t i = 0; i < runs.size() && owner.routines > 0; i++)
        if (runs[i]->owner == &owner) runs[i]->Stop();
}

void RoutineList::GoOn(bool atEndOfFrame) {
    // Routines started during this loop have already taken their first step in Begin.
    size_t count = runs.size();
    for (size_t i = 0; i < count; i++) {
        detail::RoutineRun& run = *runs[i];
        run.GoOn(atEndOfFrame);
    }
    std::erase_if(runs, [](auto& run) { return run->over; });
}

void RoutineList::LeaveDestroyed() {
    for (size_t i = 0; i < runs.size(); i++)
        if (!runs[i]->over) runs[i]->LeaveDestroyed();
}

} // namespace lumora
