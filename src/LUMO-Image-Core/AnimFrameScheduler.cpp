/*
 * Turns clock readings into frame numbers. Advance moves the phase and looks it up among the frame
 * ends, and Stays measures from that same phase, so it describes the frame that the latest Advance
 * returned.
 */
#include "LUMO-Image-Core/AnimFrameScheduler.h"

#include <algorithm>
#include <cmath>
#include <utility>

namespace lumora {

// A frame's end already belongs to the next frame: with ends 100 and 250, phase 100 gives frame 1,
// and 250 is held at frame 1 too. Without frames the result is -1.
int AnimTimeline::FrameAt(double phase) const {
    return std::min(int(std::ranges::upper_bound(ends, phase) - ends.begin()), int(ends.size()) - 1);
}

int AnimFrameScheduler::Advance(const AnimTimeline& timeline, double nowMs, bool visible) {
    constexpr double maxCatchUpMs = 500;
    double before = std::exchange(lastNow, visible ? nowMs : -1), duration = timeline.Duration();
    if (visible && before >= 0 && nowMs - before <= maxCatchUpMs && !finished) phase += nowMs - before;
    if (phase >= duration && !finished) {
        // One step can cover several loops: phase 620 with duration 250 adds 2 loops and leaves
        // phase 120.
        if (timeline.complete && duration > 0) loops += int(phase / duration);
        finished = timeline.complete && (duration <= 0 || (timeline.loopCount > 0 && loops >= timeline.loopCount));
        phase = finished || !timeline.complete ? duration : std::fmod(phase, duration);
    }
    return timeline.FrameAt(phase);
}

double AnimFrameScheduler::Stays(const AnimTimeline& timeline) const {
    int frame = timeline.FrameAt(phase);
    return finished || frame < 0 ? 1e9 : timeline.ends[size_t(frame)] - phase;
}

} // namespace lumora
