#pragma once

#include "engine/pointers/Pointers.h"

namespace lumora {

/// Whether a place of the screen belongs to the interface that lies over the view.
bool IsOverScreenInterface(glm::vec2 position);

/// A press on the screen that may turn the view: on the panorama at once, on something in the world once it has moved a
/// little (it is no click then), on the interface never.
class ViewPress {
public:
    void Begin(int pointer, glm::vec2 position);
    void End() { state = State::Over; }
    /// To be asked each frame while it is held.
    bool Turns(glm::vec2 position);
    /// Where it was pressed, once, when it has begun to turn: the view catches up from there.
    std::optional<glm::vec2> TakeStart() { return state == State::Turning ? std::exchange(start, {}) : std::nullopt; }

private:
    enum class State { Over, Waiting, Turning };
    State state = State::Over;
    int pointer = 0;
    std::optional<glm::vec2> start;
};

} // namespace lumora
