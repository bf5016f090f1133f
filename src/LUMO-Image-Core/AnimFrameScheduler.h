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
    /// The last one beyond the end.
    int FrameAt(double phase) const;
};

/// One viewer's place in an animation.
class AnimFrameScheduler {
public:
    /// The frame to show now. Time in which nobody sees it does not count, nor does a long gap; where the decoder is
    /// behind, it waits.
    int Advance(const AnimTimeline& timeline, double nowMs, bool visible);
    bool Finished() const { return finished; }

private:
    double phase = 0, lastNow = -1;
    int loops = 0;
    bool finished = false;
};

} // namespace lumora
