#pragma once

#include "learning/quiz/QuestionFlow.h"
#include "learning/quiz/dialog/QuestionPanels.h"

namespace lumora {

class AnswerWidgets;
class QuestionCanvas;

/// Shows the question of one of the player's own marks in the player's own dialog.
class QuestionHandler : public QuestionFlow {
public:
    /// False when the hotspot has no question.
    bool Open();
    /// Marks those of the node's questions that are solved, and those that can't be answered any more.
    static void MarkAnswered();

    void Update() override;
    void Choose(const std::vector<std::string>& answer) override;

private:
    void OnOpened() override;
    std::vector<std::string> GetSelectedAnswer() const override;
    void OnJudged(AnswerResult judged) override;
    void OnResultShown(const std::string& text) override;
    void OnTranslated(const std::string& result) override;
    void OnEnded() override;
    void OnPutAway(bool away) override;

    void BuildQuestion();
    void ShowQuestion();
    void ShowResultPanel(const std::string& text);
    std::string ReviewWords(const std::vector<std::string>& right) const;
    /// `beforeEyes`: for somebody who knows nothing of the question's mark.
    void PlaceCanvases(bool beforeEyes = false);
    void FollowKeys(VRInputField& field);
    static void SelectLastAnswer(VRInputField& field);
    void TakeKeys(VRInputField& field);
    /// Whether the answer is typed with real keys.
    bool IsTyped() const;
    void ShowPanel(Rectangle& panel, VRButton& main, Selectable* firstForKeys);
    void HideQuestionDialog();
    void ShowMark(bool shown) const;

    Ref<QuestionCanvas> canvas, mediaCanvas;
    QuestionPanel asking;
    Ref<AnswerWidgets> answers;
    Ref<Rectangle> resultPanel;
    /// The button that Enter presses while nothing is selected.
    Ref<VRButton> mainButton;
    std::optional<AnswerResult> judgement;
    /// The answer is to be typed as soon as the question is seen.
    bool asksForKeys = false;
};

} // namespace lumora
