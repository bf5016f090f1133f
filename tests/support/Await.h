#pragma once

#include "engine/base/Workers.h"

#include <gtest/gtest.h>

#include <chrono>
#include <thread>

namespace lumora {

/// Runs what is posted to the main thread until `done`; false when that takes longer than a minute.
template <class F> bool RunUntil(F done) {
    auto end = std::chrono::steady_clock::now() + std::chrono::minutes(1);
    while (!done()) {
        if (std::chrono::steady_clock::now() > end) return false;
        RunPosted();
        std::this_thread::sleep_for(std::chrono::microseconds(200));
    }
    return true;
}

/// The answer, once it is there.
template <class T> T Await(Pending<T> pending) {
    if (!RunUntil([&] { return pending.Ready(); })) {
        ADD_FAILURE() << "no answer came";
        return {};
    }
    return pending.Take();
}

} // namespace lumora
