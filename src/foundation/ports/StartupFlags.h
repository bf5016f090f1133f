#pragma once

#include "engine/base/Event.h"

namespace lumora {

/// How far the splash has come.
struct SplashController {
    static inline bool splashRunning = false, splashFinished = false, splashAndFadeFinished = false;
    /// `pauseSplash`: the splash waits before it starts its timing. `exitSplash`: it is asked to end now.
    static inline bool pauseSplash = false, exitSplash = false;
    static inline Event<> onSplashScreenFinished;
};

/// How far the start has come.
struct StartupSequence {
    /// The program no longer waits for the user's consent.
    static inline bool firstPhaseDone = false;
    /// The server's configuration has been applied, or none is fetched.
    static inline bool configurationDone = false;
};

/// As at the start of the program. For tests.
inline void ResetStartupFlags() {
    SplashController::splashRunning = SplashController::splashFinished = SplashController::splashAndFadeFinished =
        false;
    SplashController::pauseSplash = SplashController::exitSplash = false;
    SplashController::onSplashScreenFinished.RemoveAll();
    StartupSequence::firstPhaseDone = StartupSequence::configurationDone = false;
}

} // namespace lumora
