#pragma once

#include "engine/scene/Routine.h"

#include <memory>
#include <vector>

namespace lumora {

namespace detail {

/// A routine that was started, and those that it waits for.
struct RoutineRun {
    /// The first step.
    void Begin();
    /// One more step, if what it waits for has come.
    void GoOn(bool atEndOfFrame);
    void Stop();
    /// Ends the part that belongs to a destroyed component.
    void LeaveDestroyed();

    Component* owner = nullptr;
    /// Keeps what a lambda captured for as long as its routine.
    std::function<Routine()> body;
    Routine routine;
    /// The innermost one: it is the one that waits.
    Routine::Handle leaf;
    Wait wait;
    long lastFrame = 0;
    /// While it runs or is asked whether it can go on, it is not taken apart.
    bool busy = false, stopped = false, over = false;

private:
    void Step();
    void Finish();
};

} // namespace detail

/// All routines of the world, in the order in which they were started.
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
