#pragma once

#include <vector>

namespace lumora {

/// When each frame of an animation ends, in milliseconds, as far as they are known.
struct AnimTimeline {
    std::vector<double> ends;
    bool complete = false;
    /// 0: without end.
    int loopCount = 1;

    void Append(double milliseconds) { ends.push_back(Duration() + milliseconds); }
    double Duration() const { return ends.empty() ? 0 : ends.back(); }
    /// The frame at this time; beyond the end, the last one.
    int FrameAt(double phase) const;
};

/// A viewer's place in an animation.
class AnimFrameScheduler {
public:
    /// The frame to show now. Time in which nobody sees the animation does not count, nor does a long gap. When the
    /// decoder is behind, the animation waits.
    int Advance(const AnimTimeline& timeline, double nowMs, bool visible);
    bool Finished() const { return finished; }
    /// Milliseconds for which the last frame stays visible.
    double Stays(const AnimTimeline& timeline) const;

private:
    double phase = 0, lastNow = -1;
    int loops = 0;
    bool finished = false;
};

} // namespace lumora
