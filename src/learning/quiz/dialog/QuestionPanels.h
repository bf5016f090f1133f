#pragma once

#include "learning/quiz/questions/QuizScoreEngine.h"
#include "ui/look/Look.h"

#include <optional>

namespace lumora {

/// The look of the dialog's two panels. Both are made hidden, in the middle of their parent.
struct QuestionPanel {
    /// With room for the answers between its texts and its buttons.
    static QuestionPanel Create(Rectangle& parent, const QuestionRuntime& question, float width);
    /// After the answers.
    void AddButtons(const QuestionDefinition& question);

    Ref<Rectangle> panel;
    Ref<VRButton> okButton, closeButton;
};

struct ResultPanel {
    /// Without a judgement it only shows the text.
    static ResultPanel Create(Rectangle& parent, const QuestionRuntime& question, std::optional<AnswerResult> judged,
                              const std::string& text);

    Ref<Rectangle> panel;
    Ref<VRButton> goOnButton;
};

} // namespace lumora
