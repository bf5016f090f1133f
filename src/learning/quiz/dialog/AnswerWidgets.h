#pragma once

#include "engine/base/Event.h"
#include "engine/ui/Rectangle.h"
#include "learning/quiz/questions/Question.h"

namespace lumora {

class VRInputField;

/// The part of the dialog for answering: rows to choose, rows to put in order, a field, or the number of areas that are
/// chosen in the picture. When the screen has no room for all rows, they scroll.
class AnswerWidgets : public Component {
public:
    /// `keys` are in the order in which they are shown.
    static AnswerWidgets& Create(Rectangle& panel, const QuestionDefinition& question,
                                 const std::vector<std::string>& keys);
    void Update() override;
    /// Shows an earlier answer as chosen, ordered or typed.
    void RestoreAnswer(const std::vector<std::string>& given);

    std::vector<std::string> GetSelectedAnswer() const;
    void SetInputsInteractable(bool on);
    /// Null when the answer is not typed.
    VRInputField* Field() const { return field.Get(); }

private:
    void AddToggles(const QuestionDefinition& question, const std::vector<std::string>& keys);
    void AddOrderItems(const QuestionDefinition& question, const std::vector<std::string>& keys);
    void AddField(const QuestionDefinition& question);
    void AddLocateStatus();

    AnswerInput input = AnswerInput::None;
    Ref<VRInputField> field;
    /// The keys of the items to order: the names of objects can't hold every letter.
    std::vector<std::pair<Ref<Object>, std::string>> orderKeys;
};

/// An author's text as the dialog shows it: with the values of its variables, and without tags in text that a viewer
/// typed.
std::string ReadableQuestionText(const std::string& text);

} // namespace lumora
