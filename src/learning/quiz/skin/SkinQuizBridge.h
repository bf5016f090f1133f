#pragma once

#include "learning/quiz/QuestionFlow.h"

namespace lumora {

class ButtonHandler;
class SkinElement;
class SkinElementCloner;
class VRInputField;

/// Shows the question of a skin's hotspot through that hotspot's own elements. It fills the cloners whose ids end in
/// "_answer_cloner" and "_questionbuttons", sets the hotspot's variables "lumo_q_…", and gets the viewer's actions by
/// the commands "quiz.…": docs/tours.md.
class SkinQuizBridge : public QuestionFlow {
public:
    /// Adds a bridge to a hotspot that has a question.
    static void RegisterQuestionHotspot(SkinElement& hotspot, const std::string& nodeId);
    /// Opens the question of the hotspot to which this element belongs.
    static void ShowQuestion(SkinElement& callingElement);
    /// False when the skin shows no such question in this node.
    static bool ShowQuestion(const std::string& questionId);
    /// Call this when answers were deleted or have come back: the node's hotspots must look accordingly.
    static void TellResults();
    /// The bridge with the open question; null when there is none.
    static SkinQuizBridge* Active();

    void Choose(const std::vector<std::string>& answer) override;
    /// When several answers are required, selecting one again removes it.
    void SelectAnswer(const std::string& key);
    void DeselectAnswer(const std::string& polyId);
    /// `type` may ask for the "calculator".
    void ShowKeyboard(VRInputField& field, std::string_view type);
    void ShowOwnKeyboard(const std::string& type);

private:
    void OnOpened() override;
    void OnRefused() override { Set("maxattempts_reached", true); }
    std::vector<std::string> GetSelectedAnswer() const override;
    void OnJudged(AnswerResult judged) override;
    void OnResultShown(const std::string& text) override;
    void OnTranslated(const std::string& result) override;
    void OnEnded() override;
    void OnPutAway(bool away) override { Set("active", !away); }

    void FindParts();
    /// Sets the hotspot's variable "lumo_q_" + name.
    template <class T> void Set(std::string_view name, const T& value);
    void TellQuestion();
    void TellTexts();
    void TellResult(AnswerResult judged);
    void TellSelected(std::vector<std::string> keys);
    void TellInput(const std::string& typed);
    void TellAreas();
    void FillCloner(const std::vector<std::string>& keys, bool draggable);
    void MoveRows(const std::vector<std::string>& keys);

    std::string nodeId;
    Ref<SkinElementCloner> answerCloner;
    Ref<ButtonHandler> buttonHandler;
    Ref<VRInputField> inputField;
    Ref<Object> keyboardAnchor;
    std::vector<std::string> selectedAnswerKeys;
};

} // namespace lumora
