#pragma once

#include "engine/base/Clock.h"
#include "engine/scene/Routine.h"

namespace lumora {

/// For a routine that makes many things: with a rest after each, it pauses only when they have taken their share of a
/// frame.
class FrameShare {
public:
    /// Over at once, or in the next frame.
    Wait Rest() {
        constexpr double seconds = 0.02;
        if (Time::Real() - began < seconds) return {.over = true};
        return {[this] {
            began = Time::Real();
            return true;
        }};
    }

private:
    double began = Time::Real();
};

} // namespace lumora
