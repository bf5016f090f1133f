#pragma once

#include "engine/base/Workers.h"

#include <gtest/gtest.h>

#include <chrono>
#include <thread>

namespace lumora {

/// Runs the tasks that are posted to the main thread until `done`; false after a minute.
template <class F> bool RunUntil(F done) {
    auto end = std::chrono::steady_clock::now() + std::chrono::minutes(1);
    while (!done()) {
        if (std::chrono::steady_clock::now() > end) return false;
        RunPosted();
        std::this_thread::sleep_for(std::chrono::microseconds(200));
    }
    return true;
}

/// Waits for the answer and returns it.
template <class T> T Await(Pending<T> pending) {
    if (!RunUntil([&] { return pending.Ready(); })) {
        ADD_FAILURE() << "no answer came";
        return {};
    }
    return pending.Take();
}

} // namespace lumora
