#pragma once

#include "engine/pointers/Pointers.h"

namespace lumora {

/// Whether a place of the screen belongs to the interface that lies over the view.
bool IsOverScreenInterface(glm::vec2 position);

/// A press on the screen that may turn the view. On the panorama it does so at once. On something in the world it does
/// once it has moved a little, and is then no click. On the interface it never does.
class ViewPress {
public:
    void Begin(int pointer, glm::vec2 position);
    void End() { state = State::Over; }
    /// Call this each frame while the press is held.
    bool Turns(glm::vec2 position);
    /// The start of the press, given once when the view has begun to turn, so that it can catch up from there.
    std::optional<glm::vec2> TakeStart() { return state == State::Turning ? std::exchange(start, {}) : std::nullopt; }

private:
    enum class State { Over, Waiting, Turning };
    State state = State::Over;
    int pointer = 0;
    std::optional<glm::vec2> start;
};

} // namespace lumora
