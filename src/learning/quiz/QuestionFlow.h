#pragma once

#include "learning/quiz/IQuestionView.h"
#include "learning/quiz/questions/QuizScoreEngine.h"

namespace lumora {

class ElementControl;
class QuizManager;

/// The question of a hotspot from its opening to its end, with its scripts in their order. It stands on the hotspot's
/// object. Derived classes show it.
class QuestionFlow : public IQuestionView {
public:
    void Awake() override;

    /// What a question shows.
    struct Shown {
        std::string node, hotspot;
        std::vector<std::string> answer;
        bool readOnly = false, answered = false, correct = false, incomplete = false, result = false;
        /// That of a script; empty for the usual result.
        std::string text;
        /// The keys of all answers, as they were shuffled there.
        std::vector<std::string> keys;
    };

    bool IsResultVisible() const final { return resultVisible; }
    bool IsAnswered() const final { return confirmed; }
    bool IsReadOnly() const final;
    bool HasInput() const final;
    void ShowResult(std::string text) final;
    void CloseResult() final { EndQuestion(false); }
    void Conclude() final;
    void ConfirmAnswer() final;
    void CancelQuestion() final;
    void Dismiss() final;
    bool IsPutAway() const final { return putAway; }
    void Imitate(const std::function<void()>& action) final;
    void TakeAnswer(std::string_view json) final;
    bool AwaitsAnswer() const final;

    // The open question as JSON, for a user who watches this device.
    std::string GetState() const;
    /// Opens the question as it is there. Its scripts have run there. In this user's own quiz, what this user has
    /// answered stays.
    void SetState(std::string_view json);

protected:
    /// False when the quiz has no such question. A question that is broken, or has no attempts left, stays closed.
    bool OpenQuestion(const std::string& nodeId, const std::string& hotspotId);
    static QuizManager& TheQuiz();
    bool IsOpen() const;
    /// The last answer, if it is to be shown again.
    std::vector<std::string> AnswerToRestore() const;
    /// The keys of the answers as they are shown: in the author's order, or shuffled in the same way on all devices of
    /// a session.
    const std::vector<std::string>& AnswerKeys() const { return answerKeys; }

    /// Set when the question is first opened.
    QuestionStore::Entry question;

    virtual void OnOpened() = 0;
    /// Called when the question has no attempts left.
    virtual void OnRefused() {}
    virtual std::vector<std::string> GetSelectedAnswer() const = 0;
    virtual void OnJudged(AnswerResult judged) = 0;
    /// Text that a viewer typed is sealed in `text`.
    virtual void OnResultShown(const std::string& text) = 0;
    /// The tour's language has changed: shows the same in it. What was chosen or typed stays. `result` is the text that
    /// shows now; empty while none does.
    virtual void OnTranslated(const std::string& result) = 0;
    virtual void OnEnded() = 0;
    /// Hides or shows what can be seen of the open question.
    virtual void OnPutAway(bool away) = 0;

private:
    /// Whether the question shows, and not yet its result.
    bool IsAsking() const { return IsOpen() && !confirmed && !resultVisible; }
    bool CanBeConfirmed() const { return IsAsking() && !IsReadOnly(); }
    /// Whether an answer of the user who leads counts here, or at least brings the reply to the own one.
    bool TakesAnswers() const { return CanBeConfirmed() || (IsAsking() && HasOwnAnswer()); }
    /// Another name was typed: it is given once its user has said whose the answers so far are.
    void AskWhoAnswers();
    void Give(std::vector<std::string> answer);
    void PutAway(bool away);
    void FollowLanguage();
    /// Whether each user answers this question alone, whoever leads.
    bool IsPersonal() const;
    void AwaitAnswer();
    /// Whether this device's user has answered without the one who leads it, or in a way that stays.
    bool HasOwnAnswer() const;
    /// Gives what is chosen now as the answer of the user who leads. Whoever has an own one sees the reply to that.
    void GiveForAll();
    void ShowAsAnswered(AnswerResult judged);
    void ProcessOutcome(AnswerResult judged);
    Routine EndWithoutResult();
    void EndQuestion(bool isCancelled);
    void ExecuteQuestionActions(const std::string& script);

    /// Set while the question opens as another device shows it.
    std::optional<Shown> imitated;
    /// The answer as it first was, or as other users have left it; and whether this device's user has changed it.
    std::vector<std::string> othersAnswer;
    bool begun = false;
    RoutineHandle awaited;
    AnswerResult judgedAs;
    std::string scriptsText;

    std::vector<std::string> answerKeys;
    std::string pendingResultText;
    bool confirmed = false, readOnly = false, resultVisible = false, putAway = false;
    /// The frame in which the question ended: the same click must not open it again.
    long endFrame = -1;
};

} // namespace lumora
