#pragma once

#include "learning/quiz/questions/QuizScoreEngine.h"
#include "learning/records/Cmi5Launch.h"

namespace lumora {

/// What a learner did, as far as it is the same in any launch. ToXApi makes of it what the cmi5 profile asks for.
struct Statement {
    static Statement Initialized() { return {.verb = "initialized"}; }
    static Statement Answered(const QuestionDefinition& question, const Attempt& attempt);
    static Statement Completed(double seconds);
    /// "passed" or "failed": by the platform's mastery score, else as the quiz sees it.
    static Statement Judged(const Cmi5Launch& launch, const QuizScore& score, bool quizPassed, double seconds);
    static Statement Terminated(double seconds);

    std::string verb;
    Json result;
    /// Of an answer: which one it is, and its question.
    std::string attempt, questionId;
    Json definition;
    /// Given by the queue. Milliseconds since 1970.
    std::string id, launchId;
    int64_t time = 0;

    /// Two with the same key may not both be made in one course.
    std::string Key() const;
    static std::string AttemptKey(const QuestionDefinition& question, const Attempt& attempt);
    /// It opens or closes its launch, and means nothing in another.
    bool FramesLaunch() const { return verb == "initialized" || verb == "terminated"; }

    Json ToXApi(const Cmi5Launch& launch) const;
    /// As it waits on the disk, without a word on who the learner is. Load throws at what is none.
    Json Store() const;
    static Statement Load(const Json& stored);
    /// "PT4M32.5S"
    static std::string Duration(double seconds);
};

} // namespace lumora
