#pragma once

#include "foundation/values/TimeTexts.h"

#include <optional>
#include <string>

namespace lumora {

enum class QuizState { Idle, Running, Ended };

/// The clock for a run of a quiz. It follows the wall clock, so the time of an interruption counts too.
class QuizSessionManager {
public:
    QuizState State() const { return state; }
    bool IsRunning() const { return state == QuizState::Running; }
    bool HasEnded() const { return state == QuizState::Ended; }
    WallTime StartTimeUtc() const { return start; }
    std::optional<WallTime> EndTimeUtc() const { return end; }
    /// In seconds, without the time between an end and the next answer.
    double Elapsed() const;
    double SecondsAway() const { return away; }
    /// The time at which so many seconds have elapsed.
    WallTime TimeAfter(double seconds) const;

    /// A clock starts only when idle, and ends only when running. The end is not before the start, nor in the future.
    bool TryStart();
    bool TryEnd(WallTime when = Time::Wall());
    /// Takes back the end. The time since then does not count.
    void GoOn();
    void Reset() { *this = {}; }
    /// `endTimeUtc`: none for a quiz that runs.
    void RestoreSession(WallTime startTimeUtc, double secondsAway = 0, std::optional<WallTime> endTimeUtc = {});
    /// Call this in each frame: when the device's clock is set, start and end move along, and no time is lost or won.
    void FollowClock();

    // In the device's time zone; empty before the start or the end.
    std::string DateTimeStarted() const { return state == QuizState::Idle ? "" : GetDateTime(start); }
    std::string DateStarted() const { return state == QuizState::Idle ? "" : GetDate(start); }
    std::string TimeStarted() const { return state == QuizState::Idle ? "" : GetTime(start); }
    std::string DateTimeEnded() const { return end ? GetDateTime(*end) : ""; }
    std::string DateEnded() const { return end ? GetDate(*end) : ""; }
    std::string TimeEnded() const { return end ? GetTime(*end) : ""; }
    /// "01:02:03", without whole days.
    std::string TimeElapsed() const;

    // A limit of 0 or less means no limit.
    bool IsTimeLimitExceeded(float limitSeconds) const;
    /// The whole limit while the clock is not running.
    float TimeRemaining(float limitSeconds) const;
    /// "01:30", with hours if there are any; empty without a limit.
    std::string TimeRemainingFormatted(float limitSeconds) const;

private:
    QuizState state = QuizState::Idle;
    WallTime start;
    std::optional<WallTime> end;
    /// In seconds.
    double away = 0;
    /// How far the device's clock is ahead of the time for which the machine has run, when last looked at.
    std::optional<WallTime::duration> clockAhead;
};

} // namespace lumora
