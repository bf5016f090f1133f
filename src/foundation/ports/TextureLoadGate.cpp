#include "foundation/ports/TextureLoadGate.h"

#include "engine/base/Clock.h"
#include "engine/scene/Pace.h"

#include <algorithm>

namespace lumora {

bool TextureLoadGate::TryAcquire(bool multiRes) {
    struct Budget {
        long frame = -1;
        int remaining = 0;
    };
    static Budget budgets[2];
    Budget& budget = budgets[multiRes];
    if (budget.frame != Time::Frame())
        budget = {Time::Frame(), std::max(multiRes ? multiResBudgetPerFrame : singleResBudgetPerFrame, 1)};
    if (budget.remaining == 0) {
        Pace::Stir();
        return false;
    }
    budget.remaining--;
    return true;
}

bool TextureLoadGate::TryAcquireUnseen() {
    constexpr double secondsPerFrame = 0.002;
    static long frame = -1;
    static double start = 0;
    if (std::exchange(frame, Time::Frame()) != Time::Frame()) start = Time::Real();
    return Time::Real() - start < secondsPerFrame;
}

} // namespace lumora
