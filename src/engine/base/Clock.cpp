/*
 * Turns a replaceable source of seconds into the times of a frame. Source and start reading are
 * copied together under the lock; the frame values are plain statics that BeginFrame and SetSource
 * write without it.
 */
#include "engine/base/Clock.h"

#include <algorithm>
#include <mutex>

namespace lumora {

namespace {

class MachineClock : public ClockSource {
public:
    double Seconds() override {
        return std::chrono::duration<double>(std::chrono::steady_clock::now().time_since_epoch()).count();
    }
    std::chrono::system_clock::time_point Wall() override { return std::chrono::system_clock::now(); }
};

/// The clock's source and its reading at the start. Any thread may ask for them.
struct Running {
    std::shared_ptr<ClockSource> source = std::make_shared<MachineClock>();
    double start = source->Seconds();
};
std::mutex runningMutex;
Running& Current() {
    static Running running;
    return running;
}
// Returns a copy, so the source stays alive for the caller even when SetSource replaces it
// meanwhile.
Running Get() {
    std::lock_guard lock(runningMutex);
    return Current();
}

} // namespace

double Time::Real() {
    Running clock = Get();
    return clock.source->Seconds() - clock.start;
}

std::chrono::system_clock::time_point Time::Wall() { return Get().source->Wall(); }

void Time::SetSource(std::shared_ptr<ClockSource> source) {
    Running clock;
    if (source) clock = {source, source->Seconds()};
    std::lock_guard lock(runningMutex);
    Current() = clock;
    now = delta = unscaledNow = unscaledDelta = 0;
    frame = 0;
    scale = 1;
}

void Time::BeginFrame() {
    Running clock = Get();
    double real = clock.source->Seconds() - clock.start;
    unscaledDelta = std::max(real - unscaledNow, 0.0);
    unscaledNow = real;
    // With a longest step of 1/3, a stall of 2 s moves game time by 1/3 s at scale 1, but
    // unscaledNow by 2 s.
    delta = std::min(unscaledDelta, clock.source->LongestStep()) * scale;
    now += delta;
    frame++;
}

} // namespace lumora
