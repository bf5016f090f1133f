#pragma once

#include "learning/quiz/IQuestionView.h"
#include "learning/quiz/questions/QuizScoreEngine.h"

namespace lumora {

class ElementControl;
class QuizManager;

/// One hotspot's question from its opening to its end, with its scripts in their order. It stands on the hotspot's
/// object; how it looks is left to who derives from it.
class QuestionFlow : public IQuestionView {
public:
    bool IsResultVisible() const final { return resultVisible; }
    bool IsAnswered() const final { return confirmed; }
    void ShowResult(std::string text) final;
    void CloseResult() final { EndQuestion(false); }
    void ConfirmAnswer() final;
    void CancelQuestion() final;

protected:
    /// False when the quiz has no such question. One that is broken, or has no attempts left, stays closed.
    bool OpenQuestion(const std::string& nodeId, const std::string& hotspotId);
    static QuizManager& TheQuiz();
    bool IsOpen() const;
    /// It is open, and only to be looked at.
    bool IsReadOnly() const;
    /// The last answer, where it is to be shown again.
    std::vector<std::string> AnswerToRestore() const;
    /// Of its answers: as written, or shuffled alike on all devices of a session.
    std::vector<std::string> AnswerKeys() const;

    /// From its first opening on.
    QuestionStore::Entry question;

    virtual void OnOpened() = 0;
    /// It has no attempts left.
    virtual void OnRefused() {}
    virtual std::vector<std::string> GetSelectedAnswer() const = 0;
    virtual void OnJudged(AnswerResult judged) = 0;
    /// What a viewer typed is sealed in it.
    virtual void OnResultShown(const std::string& text) = 0;
    virtual void OnEnded() = 0;

private:
    void ProcessOutcome(AnswerResult judged);
    Routine EndWithoutResult();
    void EndQuestion(bool isCancelled);
    void ExecuteQuestionActions(const std::string& script);

    std::string pendingResultText;
    bool confirmed = false, readOnly = false, resultVisible = false;
    /// The click that has ended it must not open it again.
    long endFrame = -1;
};

} // namespace lumora
