#pragma once

#include "engine/base/Event.h"
#include "foundation/ports/GuidedSession.h"
#include "foundation/ports/Quiz.h"
#include "learning/quiz/IQuestionView.h"
#include "learning/quiz/LocateSelection.h"
#include "learning/quiz/QuizSessionManager.h"
#include "learning/quiz/QuizSettings.h"
#include "learning/quiz/QuizStateStore.h"
#include "learning/quiz/questions/QuizScoreEngine.h"

#include <set>

namespace lumora {

/// The open tour's quiz: its questions, clock and score. No other class decides when the quiz starts, ends
/// and reports; QuizStateStore only puts back the clock of a saved or watched one.
class QuizManager : public Component, public Singleton<QuizManager>, public Quiz {
public:
    /// Makes the quiz with all its parts. Call this after VRScript is made.
    static QuizManager& Build();
    void Awake() override;
    void Update() override;
    void OnPause(bool paused) override;
    void OnFocus(bool focused) override;
    void OnQuit() override;

    /// Only questions that can be answered: a broken one is left out of all counts.
    QuestionStore questions;
    QuizSettings quizSettings;

    /// How far the quiz is, beside its answers.
    struct Run {
        QuizSessionManager session;
        /// The clock of the end, to which a look back returns.
        std::optional<QuizSessionManager> endedSession;
        bool timeLimitHandled = false;
        /// As in QuizSnapshot.
        double masteryScore = QuizSnapshot::noMark;
        /// A learning platform has heard "passed", and takes that back no more.
        bool toldAsPassed = false;
        /// The quiz has ended. Until its reports are written, the snapshot is kept in case of a crash.
        bool snapshotIsSpent = false;
    };
    Run run;

    /// Also raised when a quiz that had ended starts again.
    static inline Event<> OnQuizStarted;
    /// Raised instead of OnQuizStarted when an interrupted quiz goes on while its tour is read.
    static inline Event<> OnQuizResumed;
    /// Raised once for each answer, when it is saved and before its result is shown: it is `result.attempts.back()`.
    static inline Event<const QuestionRuntime&> OnAttemptRecorded;
    /// Raised when a question with an answer was closed, even if it was only read again.
    static inline Event<const QuestionRuntime&> OnQuestionAnswered;
    /// Raised after the quiz's report was requested. A script may end a quiz twice, or one that never started. A quiz
    /// that is left and can go on later has not ended.
    static inline Event<> OnQuizEnded;
    /// During OnQuizEnded: whether the quiz ends only because the user leaves its tour.
    bool IsLeavingTour() const { return leavingTour; }
    /// Raised when the next answers may be somebody else's: the user has started again, or opened a tour from the menu,
    /// or the settings have got another name. For what else is kept of a person, there is EventManager::onNextVisitor.
    static inline Event<> onLessonOver;
    /// Raised when somebody gives the quiz their name, or corrects it.
    static inline Event<const std::string&, bool /*corrects*/> onNamed;
    static inline Event<QuestionMode> OnActiveQuestionModeChanged;
    /// Raised each time that the score is computed, changed or not.
    static inline Event<float /*points*/> onScore;

    // The result now. Panels, score box, reports, the saved quiz and the learning platform all ask here.
    bool QuizAvailable() const { return questions.Count() > 0; }
    bool QuizCompleted() const;
    /// By the mark of the course that hears the quiz, else by the tour's.
    bool QuizPassed() const;
    float ScoreToPass() const;
    /// With the points that scripts have given.
    QuizScore LatestScore() const;
    float GetMaxScore() const { return LatestScore().max; }
    /// The score of this user or, while another user is watched, of that one.
    float GetScore() const;
    /// The quiz's clock. While somebody only looks back after the end, it stands.
    const QuizSessionManager& Clock() const { return run.endedSession ? *run.endedSession : run.session; }
    bool IsReviewMode() const { return quizSettings.lessonmode == "review"; }
    bool IsForCredit() const { return quizSettings.credit == "credit"; }
    bool HasAttemptsRemaining(const QuestionRuntime& question) const;
    /// Whether the quiz has ended because its time was up, and only beginning it anew opens its questions.
    bool IsTimeUp() const;
    /// `wantsMore`: to somebody who would like to answer another question.
    void TellThatTimeIsUp(bool wantsMore = false) const;
    bool CanBeAnswered(const QuestionRuntime& question) const;
    /// Whether the question's right answer has led to a result that is final.
    bool StaysRight(const QuestionRuntime& question) const;
    /// Whether the quiz has ended, and one of its questions is open again but not answered again.
    bool IsLookingBack() const { return run.endedSession.has_value(); }
    /// A text with the time that is left, or that it is up; empty where time does not matter.
    std::string TimeLeftInWords() const;
    /// Whether the question's JSON has a mistake.
    bool IsBroken(const std::string& questionId) const { return brokenQuestions.contains(questionId); }

    /// Reads the questions from the open tour, and resumes the user's interrupted quiz.
    void ParseQuestions();
    void StartQuiz();
    /// What comes after the time limit does not count.
    void EndQuiz(WallTime when = Time::Wall());
    /// Ends the quiz if all is answered, and the tour does not do this itself, or if its time is up. True when it has
    /// ended now.
    bool EndIfCompleted(WallTime when = Time::Wall());
    /// From now on the answers are given for this learner in this activity, and so were all before: call it only when
    /// none is somebody else's. `mark`: the share of the points with which the activity is passed, if it says so.
    /// Without a learner, the next answers are nobody's.
    void TakeLearner(const std::string& learner, const std::string& activity = {}, std::optional<double> mark = {});
    /// Forgets all answers.
    void ResetScore();

    // A name that is given may be a correction, or that of the next person: SamePerson asks.
    /// Whether anything is answered under the name that the settings have now, here or in another tour.
    bool HasAnswersOfSettingsUser();
    /// `change` gives the user another name in the settings.
    void Rename(bool samePerson, const std::function<void()>& change);
    /// Whether this answer to the open question is another name than before, and more than the name was answered.
    bool IsOtherName(const std::vector<std::string>& answer) const;
    /// The open question gets the name of the next person: what was answered so far stays saved under the last one's,
    /// or is over where there was none.
    void BeginFor(const std::string& name);
    /// Whether there are answers that were given for no course: they may be another person's. What another name in the
    /// settings than `nameBefore` has brought back is not.
    bool HasUnclaimedAnswers(const std::string& nameBefore) const;
    /// Begins anew for a learner whose answers those are not.
    void BeginForLearner();

    void UpdateScore();

    // For the views of questions, in the order of the calls. Only one question is open at a time.
    /// Also starts the quiz if necessary.
    void BeginQuestion(QuestionStore::Entry question, IQuestionView& view);
    /// Scores and saves the answer, and then calls `show` with the result: at once when nothing is saved, else some
    /// frames later.
    void CheckAndScoreAnswer(std::vector<std::string> userAnswer, std::function<void(AnswerResult)> show);
    /// Whether an answer is given but not judged yet.
    bool IsSavingAnswer() const { return unsettled.has_value() || (activeView && activeView->AwaitsAnswer()); }
    /// Waits for the disk, and then does the same at once.
    void SettleAnswer();
    /// Closes the question, so that another one may open.
    void LeaveQuestion();
    void OnQuestionClosed(const QuestionRuntime& question);

    /// Chooses an answer of the open question as its user would: keys, ids of areas, or the text to type.
    void Choose(const std::vector<std::string>& answer);
    /// Performs what another user has done. What this device's user has begun to answer stays.
    void Imitate(const std::function<void()>& action);
    /// Whether the question is for the name of a user who leads others: they are asked for their own.
    static bool KeepsNameBack(const QuestionDefinition& asked);
    /// Tells an answer to the devices that this one leads: the open question as JSON.
    void TellAnswer(std::string_view state) const;
    /// Null while no question is open.
    IQuestionView* ActiveView() const { return activeView.Get(); }
    /// Whether this user has answered a question that the guide still has open, and has opened it again.
    bool IsTryingAgain() const { return activeView && activeView == leftView; }
    LocateSelection locate;

    QuestionMode ActiveQuestionMode() const;
    bool IsQuestionOpen() const override { return activeQuestion != nullptr; }
    const Object* AskingObject() const override {
        return activeView && !activeView->IsPutAway() ? &activeView->GetObject() : nullptr;
    }
    bool AsksForAreas() const override;
    bool IsQuestionElement(const Object& element) const override;
    bool MayTryAgain(const Object& element) const override;
    bool HidesPolyTitles() const override;
    bool OpenQuestion(Object& hotspot) override;
    bool CloseQuestion() override;
    void GiveUp(const std::function<void()>& leave, const std::vector<std::string>& earlierTours = {}) override;
    void BeginAnew(const std::vector<std::string>& earlierTours) override;
    bool HasAnswersToLose() const override;
    void SelectPoly(Object& polygon) override;
    void ShowKeyboard(Object& inputField, std::string_view type) override;

    // The quiz's state as JSON, for a user who watches this device.
    std::string GetState() const;
    void SetState(std::string_view json);

    // While this device shows another user's view, the quiz is that one's: it makes no report, record or saved file.
    /// Keeps this user's quiz and variables for later, and closes the open question.
    void PutAside();
    bool IsAside() const { return aside.has_value(); }
    /// Ends what the last user's answers have left here, before the next one's come.
    void ForgetWatched();
    /// The quiz is this device's user's again. Call this in the tour in which it was put aside.
    void TakeBack();
    /// The watched quiz as messages, one for each answer and variable.
    std::vector<std::string> WriteParts() const { return stateStore.WriteParts(); }
    /// The same for the variables alone, by their names: a user who comes later gets them from the guide.
    /// `asGiven`: those that a saved quiz has brought back are as the tour gives them, but for what the user has typed.
    std::map<std::string, std::string> WriteVariables(bool asGiven = false) const {
        return stateStore.WriteVariables(asGiven);
    }
    void TakePart(std::string_view json);

private:
    struct UnsettledAnswer {
        QuestionStore::Entry question;
        AnswerResult judged;
        std::function<void(AnswerResult)> show;
        /// That of the click that gave the answer.
        GuidedSession::Reach reach = GuidedSession::Unsent::Now();
    };

    void Resume();
    void StartOrGoOn();
    void StopLookingBack();
    bool GoesOnAfterBreak() const;
    void EndAfterBreak();
    void DeleteSpentSnapshot();
    void RestoreTimeLimit();
    void HandleTimeLimit();
    template <class... Args> void Tell(const Event<Args...>& event, std::type_identity_t<Args>... about) const {
        if (!aside) event(about...);
    }
    void ShowResults();
    void TellQuestionMode();
    void EndOpenQuestion();
    void GoOnWithGuide();
    void AbandonQuestion();
    void ResetAll();
    void FollowUserName();
    void KeepUser();
    void LeaveUser();
    void LeaveForGood();
    void RenewTour();
    void BeginForNext(const std::function<void()>& rename);
    bool CanGoOnLater() const { return !givingUp && stateStore.IsResumeAllowed(); }
    void TakeName(const std::string& name, bool goesOn);
    /// Whether more than a name was answered, so that it matters whose the answers are.
    bool HasAnswers() const;
    void Report(bool endsForGood) const;
    void ChooseArea(Object& polygon);

    QuizStateStore stateStore{*this};
    std::set<std::string> brokenQuestions;
    /// On: the tour's scripts end the quiz, or make the report, themselves.
    bool tourHasEndQuiz = false, tourHasCreateReport = false;
    QuizScore questionScore;
    int answeredCount = 0;
    /// The last points that were told by `onScore`.
    float toldScore = 0;
    float liveTotalScore = 0;
    std::string learner, activity;
    bool resumed = false, leavingTour = false, givingUp = false;
    /// On while Rename gives the settings another name.
    bool isRenaming = false;

    /// This user's quiz, while another user is watched.
    struct Aside {
        Address tour;
        QuizSnapshot snapshot;
        Run run;
        /// Whether the tour and its place had all their variables by then.
        bool placeStood = false;
        /// Whether somebody else has come to this device meanwhile.
        bool isLeft = false;
    };
    std::optional<Aside> aside;

    QuestionStore::Entry activeQuestion;
    Ref<IQuestionView> activeView;
    /// The question that this user has answered and left, while the guide who leads still has one open.
    QuestionStore::Entry leftQuestion;
    Ref<IQuestionView> leftView;
    std::optional<UnsettledAnswer> unsettled;
};

} // namespace lumora
