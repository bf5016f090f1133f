/*
 * Limits how many requests are granted in a frame, with a separate budget for multiRes.
 */
#include "foundation/TextureLoadGate.h"

#include "engine/base/Clock.h"

#include <algorithm>

namespace lumora {

bool TextureLoadGate::TryAcquire(bool multiRes) {
    struct Budget {
        long frame = -1;
        int remaining = 0;
    };
    static Budget budgets[2];
    Budget& budget = budgets[multiRes];
    // The first request in a frame refills the budget; a setting of 0 still grants one.
    if (budget.frame != Time::Frame())
        budget = {Time::Frame(), std::max(multiRes ? multiResBudgetPerFrame : singleResBudgetPerFrame, 1)};
    if (budget.remaining == 0) return false;
    budget.remaining--;
    return true;
}

} // namespace lumora
