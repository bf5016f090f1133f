#pragma once

#include "engine/scene/Routine.h"

#include <memory>
#include <vector>

namespace lumora {

namespace detail {

/// A routine that was started, together with the inner routines that it waits for.
struct RoutineRun {
    /// Takes the first step.
    void Begin();
    /// Takes another step if the wait is over.
    void GoOn(bool atEndOfFrame);
    void Stop();
    /// Ends the inner routines that belong to a destroyed component.
    void LeaveDestroyed();

    Component* owner = nullptr;
    /// Keeps the lambda, and so what it captured, for as long as its routine.
    std::function<Routine()> body;
    Routine routine;
    /// The innermost routine, which is the one that waits.
    Routine::Handle leaf;
    Wait wait;
    long lastFrame = 0;
    /// `busy`: the routine runs, or is asked whether it can go on, and must not be destroyed meanwhile.
    bool busy = false, stopped = false, over = false;

private:
    void Step();
    void Finish();
};

} // namespace detail

/// The world's running routines, in the order in which they were started.
class RoutineList {
public:
    std::shared_ptr<detail::RoutineRun> Start(Component& owner, std::function<Routine()> body, Routine routine);
    void StopAll(Component& owner);
    void GoOn(bool atEndOfFrame = false);
    /// Must be called before destroyed components are deleted.
    void LeaveDestroyed();

private:
    std::vector<std::shared_ptr<detail::RoutineRun>> runs;
};

} // namespace lumora
