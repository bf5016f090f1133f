#pragma once

#include "learning/quiz/questions/QuizScoreEngine.h"
#include "ui/look/Look.h"

#include <optional>

namespace lumora {

/// The look of the dialog's two panels. They are made hidden, in the middle of their parent.
struct QuestionPanel {
    /// Leaves room for the answers between the texts and the buttons.
    static QuestionPanel Create(Rectangle& parent, const QuestionRuntime& question, float width);
    void AddText(const std::string& text) const;
    /// Call this after the answers were added.
    void AddButtons(const QuestionDefinition& question);

    Ref<Rectangle> panel;
    Ref<VRButton> okButton, closeButton;
};

struct ResultPanel {
    /// Without a judgement, the panel only shows the text.
    static ResultPanel Create(Rectangle& parent, const QuestionRuntime& question, std::optional<AnswerResult> judged,
                              const std::string& text);

    Ref<Rectangle> panel;
    Ref<VRButton> goOnButton;
};

} // namespace lumora
