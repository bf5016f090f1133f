#pragma once

#include <atomic>
#include <chrono>
#include <functional>
#include <memory>

namespace lumora {

/// Where time comes from. Tests and benchmarks move it by hand.
class ClockSource {
public:
    virtual ~ClockSource() = default;
    /// Seconds since some start; never goes back.
    virtual double Seconds() = 0;
    virtual std::chrono::system_clock::time_point Wall() = 0;
    /// Real clocks count a stall as a third of a second of game time, so that a fade after it is still seen.
    virtual double LongestStep() const { return 1.0 / 3; }
};

/// A clock that moves only when told to.
class ManualClock : public ClockSource {
public:
    void Advance(double seconds) { now = now + seconds; }
    void SetWall(std::chrono::system_clock::time_point time) { wallAtStart = time; }
    double Seconds() override { return now; }
    std::chrono::system_clock::time_point Wall() override {
        return wallAtStart + std::chrono::duration_cast<std::chrono::system_clock::duration>(
                                 std::chrono::duration<double>(Seconds()));
    }
    double LongestStep() const override { return 1e9; }

private:
    std::atomic<double> now = 0;
    std::chrono::system_clock::time_point wallAtStart{std::chrono::seconds(1767225600)};
};

/// The times of the current frame, in seconds.
class Time {
public:
    /// The length of a fixed step.
    static constexpr double FixedStep = 0.02;

    /// Game time: stands still while `scale` is 0.
    static double Now() { return now; }
    static double Delta() { return delta; }
    static double UnscaledNow() { return unscaledNow; }
    static double UnscaledDelta() { return unscaledDelta; }
    /// Real time since the start, asked anew at each call. Any thread.
    static double Real();
    static std::chrono::system_clock::time_point Wall();
    /// Counts from 1.
    static long Frame() { return frame; }
    static inline double scale = 1;

    /// Replaces the clock's source and starts over at 0; null: the machine's clock.
    static void SetSource(std::shared_ptr<ClockSource> source);
    /// Called by the world at the start of each frame.
    static void BeginFrame();

private:
    static inline double now = 0, delta = 0, unscaledNow = 0, unscaledDelta = 0;
    static inline long frame = 0;
};

} // namespace lumora
