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
    /// What a question asks, as two digests: after an update of the tour, another question may stand in its place.
    struct Wording {
        std::string question, answers;

        static Wording Of(const QuestionDefinition& asked);
        /// One difference is taken for a correction of the same question.
        bool Fits(const QuestionDefinition& asked) const;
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
    /// The wordings of the answered questions, by their ids. Snapshots of older players have none.
    OrderedMap<Wording> wordings;

    /// Any thread.
    std::string ToJson() const;
    /// Empty when the text is no snapshot. A missing member keeps its default.
    static std::optional<QuizSnapshot> FromJson(std::string_view text);
};

} // namespace lumora
