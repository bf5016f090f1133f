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
    /// Marks the node's answered questions with a tick.
    static void MarkAnswered();

    void Update() override;

private:
    void OnOpened() override;
    std::vector<std::string> GetSelectedAnswer() const override;
    void OnJudged(AnswerResult judged) override;
    void OnResultShown(const std::string& text) override;
    void OnEnded() override;

    void PlaceCanvases();
    void ShowPanel(Rectangle& panel, Selectable* firstForKeys);
    void HideQuestionDialog();
    void ShowMark(bool shown) const;

    Ref<QuestionCanvas> canvas, mediaCanvas;
    QuestionPanel asking;
    Ref<AnswerWidgets> answers;
    Ref<Rectangle> resultPanel;
    std::optional<AnswerResult> judgement;
};

} // namespace lumora
