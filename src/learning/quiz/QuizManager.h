#pragma once

#include "engine/base/Event.h"
#include "learning/quiz/IQuestionView.h"
#include "learning/quiz/QuizSessionManager.h"
#include "learning/quiz/QuizSettings.h"
#include "learning/quiz/questions/QuizScoreEngine.h"

#include <set>

namespace lumora {

/// The open tour's quiz: its questions, clock and score. It alone decides when the quiz starts, ends and reports.
class QuizManager : public Component, public Singleton<QuizManager>, public Quiz {
public:
    /// With all that belongs to it, after VRScript.
    static QuizManager& Build();
    void Awake() override;

    /// Only those that can be answered: a broken one counts nowhere.
    QuestionStore questions;
    QuizSettings quizSettings;
    QuizSessionManager session;
    QuizScore latestScore;

    /// Also when one that had ended starts again.
    static inline Event<> OnQuizStarted;
    /// One that was broken off goes on, as its tour is read. No OnQuizStarted comes for it.
    static inline Event<> OnQuizResumed;
    /// Once for each answer, when it has been scored and before its result is shown: it is `result.attempts.back()`.
    static inline Event<const QuestionRuntime&> OnAttemptRecorded;
    /// A question that has an answer was closed, also when it was only looked at again.
    static inline Event<const QuestionRuntime&> OnQuestionAnswered;
    /// After its report has been asked for. A script may end a quiz twice, or one that never started.
    static inline Event<> OnQuizEnded;
    /// During OnQuizEnded: it ends only because its tour is left.
    bool IsLeavingTour() const { return leavingTour; }

    bool QuizAvailable() const { return questions.Count() > 0; }
    bool QuizCompleted() const;
    bool QuizPassed() const { return QuizCompleted() && latestScore.raw >= quizSettings.scoretopass; }
    bool IsReviewMode() const { return quizSettings.lessonmode == "review"; }
    bool IsBrowseMode() const { return quizSettings.lessonmode == "browse"; }
    bool IsForCredit() const { return quizSettings.credit == "credit"; }
    float GetMaxScore() const { return latestScore.max; }

    /// Reads them from the open tour, and goes on where this user broke off.
    void ParseQuestions();
    void StartQuiz();
    void EndQuiz();
    /// Forgets all answers.
    void ResetScore();

private:
    bool leavingTour = false;
};

} // namespace lumora
