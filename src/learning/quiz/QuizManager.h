#pragma once

#include "engine/base/Event.h"
#include "foundation/ports/GuidedSession.h"
#include "learning/quiz/IQuestionView.h"
#include "learning/quiz/LocateSelection.h"
#include "learning/quiz/QuizSessionManager.h"
#include "learning/quiz/QuizSettings.h"
#include "learning/quiz/QuizStateStore.h"
#include "learning/quiz/questions/QuizScoreEngine.h"

#include <set>

namespace lumora {

/// The open tour's quiz: its questions, clock and score. It alone decides when the quiz starts, ends and reports.
class QuizManager : public Component, public Singleton<QuizManager>, public Quiz {
public:
    /// With all that belongs to it, after VRScript.
    static QuizManager& Build();
    void Awake() override;
    void Update() override;
    void OnPause(bool paused) override;
    void OnFocus(bool focused) override;
    void OnQuit() override { OnPause(true); }

    /// Only those that can be answered: a broken one counts nowhere.
    QuestionStore questions;
    QuizSettings quizSettings;
    QuizSessionManager session;
    QuizScore latestScore;

    /// Also when one that had ended starts again.
    static inline Event<> OnQuizStarted;
    /// One that was broken off goes on, as its tour is read. No OnQuizStarted comes for it.
    static inline Event<> OnQuizResumed;
    /// Once for each answer, when it is on the disk and before its result is shown: it is `result.attempts.back()`.
    static inline Event<const QuestionRuntime&> OnAttemptRecorded;
    /// A question that has an answer was closed, also when it was only looked at again.
    static inline Event<const QuestionRuntime&> OnQuestionAnswered;
    /// After its report has been asked for. A script may end a quiz twice, or one that never started.
    static inline Event<> OnQuizEnded;
    /// During OnQuizEnded: it ends only because its tour is left.
    bool IsLeavingTour() const { return leavingTour; }
    static inline Event<QuestionMode> OnActiveQuestionModeChanged;
    /// Each time that it is counted, changed or not.
    static inline Event<float /*points*/> onScore;

    bool QuizAvailable() const { return questions.Count() > 0; }
    bool QuizCompleted() const;
    bool QuizPassed() const { return QuizCompleted() && latestScore.raw >= quizSettings.scoretopass; }
    bool IsReviewMode() const { return quizSettings.lessonmode == "review"; }
    bool IsForCredit() const { return quizSettings.credit == "credit"; }
    bool HasAttemptsRemaining(const QuestionRuntime& question) const;
    float GetMaxScore() const { return latestScore.max; }
    /// This user's; or, while another one is watched, theirs.
    float GetScore() const;
    /// After that, a quiz that starts again has no limit.
    bool TimeLimitHandled() const { return timeLimitHandled; }
    /// The time that is left, or that it is up, in words; empty where it does not matter.
    std::string TimeLeftInWords() const;
    /// Its author's JSON has a mistake.
    bool IsBroken(const std::string& questionId) const { return brokenQuestions.contains(questionId); }

    /// Reads them from the open tour, and goes on where this user broke off.
    void ParseQuestions();
    void StartQuiz();
    void EndQuiz();
    /// Forgets all answers.
    void ResetScore();
    void UpdateScore();

    // For the views, in this order. One question is open at a time.
    /// The quiz runs from now on.
    void BeginQuestion(QuestionStore::Entry question, IQuestionView& view);
    /// Scores and saves it, and then tells how it was judged: at once where nothing is saved, else some frames later.
    void CheckAndScoreAnswer(std::vector<std::string> userAnswer, std::function<void(AnswerResult)> show);
    bool IsSavingAnswer() const { return unsettled.has_value(); }
    /// For who can't wait for that: waits for the disk.
    void SettleAnswer();
    /// Another one may open now.
    void LeaveQuestion();
    void OnQuestionClosed(const QuestionRuntime& question);

    /// Null while none is open.
    IQuestionView* ActiveView() const { return activeView.Get(); }
    LocateSelection locate;

    QuestionMode ActiveQuestionMode() const override;
    bool IsQuestionElement(const Object& element) const override;
    bool HidesPolyTitles() const override;
    bool OpenQuestion(Object& hotspot) override;
    bool CloseQuestion() override;
    void ForgetProgress() override;
    void SelectPoly(Object& polygon) override;
    void ShowKeyboard(Object& inputField, std::string_view type) override;

    // How it stands, for somebody who watches this device: JSON.
    std::string GetState() const;
    void SetState(std::string_view json);

private:
    struct UnsettledAnswer {
        QuestionStore::Entry question;
        AnswerResult judged;
        std::function<void(AnswerResult)> show;
        /// The other devices of a session have the click that gave it.
        bool everywhere = GuidedSession::Everywhere::Now();
    };

    void QuizIsRunning();
    void EndIfCompleted();
    void DeleteSpentSnapshot();
    void HandleTimeLimit();
    void TellQuestionMode();
    void AbandonQuestion();
    void ResetAll();

    QuizStateStore stateStore{*this};
    std::set<std::string> brokenQuestions;
    /// The tour's scripts do these themselves.
    bool tourHasEndQuiz = false, tourHasCreateReport = false;
    int answeredCount = 0;
    float liveTotalScore = 0;
    bool timeLimitHandled = false, resumed = false, leavingTour = false;
    /// The quiz has ended; until its reports are written, the snapshot is all that a crash would leave of it.
    bool snapshotIsSpent = false;

    QuestionStore::Entry activeQuestion;
    Ref<IQuestionView> activeView;
    std::optional<UnsettledAnswer> unsettled;
};

} // namespace lumora
