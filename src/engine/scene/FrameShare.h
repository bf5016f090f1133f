#pragma once

#include "engine/base/Clock.h"
#include "engine/scene/Pace.h"

#include <algorithm>

namespace lumora {

/// Lets a routine that makes many things pause only when it has used up its share of a frame. Where other work makes
/// the frames long, the share grows to half of a frame.
class FrameShare {
public:
    /// Await this after each thing: it goes on at once, or in the next frame when the share is used up.
    Wait Rest() {
        constexpr double least = 0.02;
        if (Time::Real() - began < std::max(least, Time::UnscaledDelta() / 2)) return {.over = true};
        return {[this] {
            began = Time::Real();
            Pace::Stir();
            return true;
        }};
    }

private:
    double began = Time::Real();
};

} // namespace lumora
