#include "learning/quiz/QuizSessionManager.h"

#include "engine/base/Clock.h"

#include <fmt/format.h>

#include <algorithm>
#include <cmath>
#include <ctime>
#include <limits>

namespace lumora {

static std::string AsClockTime(double seconds, bool withHours) {
    auto whole = int(std::fmod(seconds, 24 * 3600));
    std::string minutes = fmt::format("{:02}:{:02}", whole / 60 % 60, whole % 60);
    return withHours ? fmt::format("{:02}:{}", whole / 3600, minutes) : minutes;
}

/// How long the machine has slept since it was switched on, in seconds: `Time::Real` does not count that.
static double SecondsAsleep() {
    timespec whole{}, awake{};
    clock_gettime(CLOCK_BOOTTIME, &whole);
    clock_gettime(CLOCK_MONOTONIC, &awake);
    return double(whole.tv_sec - awake.tv_sec) + 1e-9 * double(whole.tv_nsec - awake.tv_nsec);
}

void QuizSessionManager::FollowClock() {
    if (state == QuizState::Idle) return;
    constexpr std::chrono::seconds noticeable(1);
    std::chrono::duration<double> run(Time::Real() + SecondsAsleep());
    auto ahead = Time::Wall().time_since_epoch() - std::chrono::duration_cast<WallTime::duration>(run);
    auto jump = ahead - clockAhead.value_or(ahead);
    if (clockAhead && std::chrono::abs(jump) < noticeable) return;
    clockAhead = ahead;
    start += jump;
    if (end) *end += jump;
}

double QuizSessionManager::Elapsed() const {
    if (state == QuizState::Idle) return 0;
    // The device's clock may have been set back.
    return std::max(std::chrono::duration<double>(end.value_or(Time::Wall()) - start).count() - away, 0.0);
}

WallTime QuizSessionManager::TimeAfter(double seconds) const {
    return start + std::chrono::duration_cast<WallTime::duration>(std::chrono::duration<double>(seconds + away));
}

bool QuizSessionManager::TryStart() {
    if (state != QuizState::Idle) return false;
    RestoreSession(Time::Wall());
    return true;
}

bool QuizSessionManager::TryEnd(WallTime when) {
    if (!IsRunning()) return false;
    state = QuizState::Ended;
    end = std::max(std::min(when, Time::Wall()), start);
    return true;
}

void QuizSessionManager::GoOn() {
    if (end) RestoreSession(start, away + std::chrono::duration<double>(Time::Wall() - *end).count());
}

void QuizSessionManager::RestoreSession(WallTime startTimeUtc, double secondsAway, std::optional<WallTime> endTimeUtc) {
    state = endTimeUtc ? QuizState::Ended : QuizState::Running;
    start = startTimeUtc;
    end = endTimeUtc;
    away = secondsAway;
    clockAhead.reset();
}

std::string QuizSessionManager::TimeElapsed() const {
    return state == QuizState::Idle ? "" : AsClockTime(Elapsed(), true);
}

bool QuizSessionManager::IsTimeLimitExceeded(float limitSeconds) const {
    return limitSeconds > 0 && IsRunning() && Elapsed() >= limitSeconds;
}

float QuizSessionManager::TimeRemaining(float limitSeconds) const {
    if (limitSeconds <= 0) return std::numeric_limits<float>::max();
    return IsRunning() ? std::max(limitSeconds - float(Elapsed()), 0.0f) : limitSeconds;
}

std::string QuizSessionManager::TimeRemainingFormatted(float limitSeconds) const {
    float left = TimeRemaining(limitSeconds);
    return limitSeconds <= 0 ? "" : AsClockTime(left, left >= 3600);
}

} // namespace lumora
