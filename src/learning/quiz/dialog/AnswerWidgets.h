#pragma once

#include "engine/base/Event.h"
#include "engine/ui/Rectangle.h"
#include "learning/quiz/questions/Question.h"

namespace lumora {

class VRInputField;

/// What a question is answered with in the dialog: rows to choose, rows to put in order, a field, or the count of the
/// areas that are chosen in the picture. More rows than a screen holds scroll.
class AnswerWidgets : public Component {
public:
    /// `keys` in the order in which they are shown.
    static AnswerWidgets& Create(Rectangle& panel, const QuestionDefinition& question,
                                 const std::vector<std::string>& keys);
    void Update() override;
    /// It stands chosen, ordered or typed.
    void RestoreAnswer(const std::vector<std::string>& given);

    std::vector<std::string> GetSelectedAnswer() const;
    void SetInputsInteractable(bool on);
    /// Null where nothing is typed.
    VRInputField* Field() const { return field.Get(); }

private:
    void AddToggles(const QuestionDefinition& question, const std::vector<std::string>& keys);
    void AddOrderItems(const QuestionDefinition& question, const std::vector<std::string>& keys);
    void AddField(const QuestionDefinition& question);
    void AddLocateStatus();

    QuestionMode mode = QuestionMode::None;
    Ref<VRInputField> field;
    /// Of the order's items, whose own names must not hold every letter.
    std::vector<std::pair<Ref<Object>, std::string>> orderKeys;
};

/// An author's text as the dialog shows it: with its variables, and with what a viewer typed as plain letters.
std::string ReadableQuestionText(const std::string& text);

} // namespace lumora
