#pragma once

#include "engine/base/Clock.h"
#include "engine/scene/Routine.h"

#include <algorithm>

namespace lumora {

/// For a routine that makes many things: with a rest after each, it pauses only when they have taken their share of a
/// frame. Where frames are long, for what is there already, they get as much time as all else.
class FrameShare {
public:
    /// Over at once, or in the next frame.
    Wait Rest() {
        constexpr double least = 0.02;
        if (Time::Real() - began < std::max(least, Time::UnscaledDelta() / 2)) return {.over = true};
        return {[this] {
            began = Time::Real();
            return true;
        }};
    }

private:
    double began = Time::Real();
};

} // namespace lumora
