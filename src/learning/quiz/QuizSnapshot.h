#pragma once

#include "learning/quiz/questions/Question.h"

#include <optional>

namespace lumora {

/// A quiz in progress, as it lies on the disk.
struct QuizSnapshot {
    struct CustomVariableEntry {
        /// "boolean", "number" or "text".
        std::string type, value;
        /// Whether a part of the text was typed by a viewer.
        bool sealed = false;
    };
    static constexpr int currentVersion = 1;

    int version = currentVersion;
    std::string tourId, username, currentNodeId;
    WallTime savedAt, startTime, endTime;
    bool quizStarted = false, quizEnded = false;
    /// The results of the answered questions, by their ids.
    OrderedMap<Result> results;
    float quizScore = 0, deltaScore = 0;
    OrderedMap<CustomVariableEntry> customVariables;

    /// Any thread.
    std::string ToJson() const;
    /// Empty when the text is no snapshot. A missing member keeps its default.
    static std::optional<QuizSnapshot> FromJson(std::string_view text);
};

} // namespace lumora
