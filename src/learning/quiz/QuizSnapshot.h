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
        /// Whether only the viewer may read the text, such as their name.
        bool forViewer = false;
    };
    /// What a question asks, as digests: after an update of the tour, another question may stand in its place.
    struct Wording {
        std::string question, options, key;
        /// Options and key in one, from older players.
        std::string answers;

        static Wording Of(const QuestionDefinition& asked);
        /// Whether the answer still means the same. Another text or another key is taken for a correction of the same
        /// question, but not both.
        bool Fits(const QuestionDefinition& asked) const;
    };
    static constexpr int currentVersion = 1;

    int version = currentVersion;
    std::string tourId, username, currentNodeId;
    /// The tour's language; empty where it has one only.
    std::string language;
    WallTime savedAt, startTime, endTime;
    bool quizStarted = false, quizEnded = false;
    /// The time between an end and the answer after it, which does not count.
    double secondsAway = 0;
    /// The results of the answered questions, by their ids.
    OrderedMap<Result> results;
    float quizScore = 0, deltaScore = 0;
    /// The share of the points with which the course that hears the quiz is passed. Without one, as in files of older
    /// players, the tour's own rule counts.
    static constexpr double noMark = -1;
    double masteryScore = noMark;
    OrderedMap<CustomVariableEntry> customVariables;
    /// The wordings of the answered questions, by their ids. Snapshots of older players have none.
    OrderedMap<Wording> wordings;

    /// The same quiz as several snapshots with one answer or variable each, for messages that have to be short.
    std::vector<QuizSnapshot> Parts() const;

    /// Any thread. `brief`: members with their defaults are left out.
    std::string ToJson(bool brief = false) const;
    /// Empty when the text is no snapshot. A missing member keeps its default.
    static std::optional<QuizSnapshot> FromJson(std::string_view text);
};

} // namespace lumora
