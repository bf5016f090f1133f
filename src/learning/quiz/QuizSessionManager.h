#pragma once

#include "foundation/values/TimeTexts.h"

#include <optional>
#include <string>

namespace lumora {

enum class QuizState { Idle, Running, Ended };

/// The clock of one run of a quiz. It goes by the wall clock, so time spent away counts.
class QuizSessionManager {
public:
    QuizState State() const { return state; }
    bool IsRunning() const { return state == QuizState::Running; }
    bool HasEnded() const { return state == QuizState::Ended; }
    WallTime StartTimeUtc() const { return start; }
    std::optional<WallTime> EndTimeUtc() const { return end; }
    /// Seconds.
    double Elapsed() const;

    /// Only an idle one starts, and only a running one ends.
    bool TryStart();
    bool TryEnd();
    void Reset() { *this = {}; }
    void RestoreSession(WallTime startTimeUtc);

    // In the device's time zone; empty before it has started, or ended.
    std::string DateTimeStarted() const { return state == QuizState::Idle ? "" : GetDateTime(start); }
    std::string DateStarted() const { return state == QuizState::Idle ? "" : GetDate(start); }
    std::string TimeStarted() const { return state == QuizState::Idle ? "" : GetTime(start); }
    std::string DateTimeEnded() const { return end ? GetDateTime(*end) : ""; }
    std::string DateEnded() const { return end ? GetDate(*end) : ""; }
    std::string TimeEnded() const { return end ? GetTime(*end) : ""; }
    /// "01:02:03", without whole days.
    std::string TimeElapsed() const;

    // A limit of 0 or less is none.
    bool IsTimeLimitExceeded(float limitSeconds) const;
    /// The whole limit while it does not run.
    float TimeRemaining(float limitSeconds) const;
    /// "01:30", with hours from one on; empty without a limit.
    std::string TimeRemainingFormatted(float limitSeconds) const;

private:
    QuizState state = QuizState::Idle;
    WallTime start;
    std::optional<WallTime> end;
};

} // namespace lumora
