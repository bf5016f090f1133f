#pragma once

#include "learning/quiz/questions/QuizScoreEngine.h"
#include "learning/records/Cmi5Launch.h"

namespace lumora {

/// A learner's action, without the data of a launch. ToXApi adds those that the cmi5 profile requires.
struct Statement {
    static Statement Initialized() { return {.verb = "initialized"}; }
    static Statement Answered(const QuestionDefinition& question, const Attempt& attempt);
    static Statement Completed(double seconds);
    /// "passed" or "failed".
    static Statement Judged(const QuizScore& score, bool passed, double seconds);
    static Statement Terminated(double seconds);

    std::string verb;
    Json result;
    /// For an answer, or whatever else is about a part of the lesson: what tells it from all others, such as the
    /// attempt; and the part, such as the question.
    std::string attempt, questionId;
    Json definition;
    /// Set by the queue. The time is in milliseconds since 1970.
    std::string id, launchId;
    int64_t time = 0;
    /// Waits until its launch ends: something better may still come.
    bool held = false;

    /// A course must not contain two statements with the same key.
    std::string Key() const;
    static std::string AttemptKey(const QuestionDefinition& question, const Attempt& attempt);
    /// Whether the statement opens or closes its launch: in another launch it would have no meaning.
    bool FramesLaunch() const { return verb == "initialized" || verb == "terminated"; }
    bool IsVerdict() const { return verb == "passed" || verb == "failed"; }
    /// Whether the verb is one that the cmi5 profile defines. All others are about a part of the lesson.
    bool IsAboutLesson() const { return FramesLaunch() || IsVerdict() || verb == "completed"; }

    Json ToXApi(const Cmi5Launch& launch) const;
    /// The form in which a statement waits on the disk, without any data that identify the learner. Load throws when
    /// the JSON is no statement.
    Json Store() const;
    static Statement Load(const Json& stored);
    /// "PT4M32.5S"
    static std::string Duration(double seconds);
};

} // namespace lumora
