#include "engine/scene/Pace.h"

#include "engine/base/Clock.h"

#include <algorithm>
#include <utility>

namespace lumora {

namespace {

constexpr double settling = 0.25, betweenFrames = 0.1;
/// The real time at which something last happened, and the seconds until the next thing is due.
double stirred = 0, expected = betweenFrames;

} // namespace

void Pace::Stir() { stirred = Time::Real(); }
void Pace::Expect(double seconds) { expected = std::min(expected, std::max(seconds, 0.0)); }

double Pace::Rest() {
    double quiet = Time::Real() - stirred, rest = std::exchange(expected, betweenFrames);
    return quiet >= 0 && quiet < settling ? 0 : rest;
}

Wait AnyFrame() {
    return {[] { return true; }};
}

} // namespace lumora
