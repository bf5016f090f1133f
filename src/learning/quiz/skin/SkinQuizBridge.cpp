#include "learning/quiz/skin/SkinQuizBridge.h"

#include "LUMO-Skin-Core/SealedText.h"
#include "engine/base/Log.h"
#include "engine/scene/World.h"
#include "foundation/edition/EnumNames.h"
#include "foundation/language/ProjectTranslation.h"
#include "learning/quiz/QuizManager.h"
#include "learning/quiz/QuizOutcome.h"
#include "learning/quiz/skin/ButtonHandler.h"
#include "skin/elements/SkinElement.h"
#include "skin/logic/HotspotVariables.h"
#include "skin/types/SkinElementCloner.h"
#include "skin/types/SkinElementInputField.h"
#include "state/skin/SkinPlaceholders.h"
#include "ui/widgets/OnScreenKeyboard.h"

namespace lumora {

/// The text in the tour's language, with its placeholders filled in: after that no translation is found any more.
static std::string WithQuizPlaceholders(const std::string& text) {
    return SkinPlaceholders::FormatSealed(
        QuizOutcome::ResolveTextPlaceholders(ProjectTranslation::GetTranslation(text)));
}

/// The right answer as one text. What has to be typed is a word of the tour's language, and not a key.
static std::string RightAnswerInWords(const QuestionDefinition& asked) {
    if (!asked.Type().IsTyped() || !ProjectTranslation::HasTranslation(asked.writtenAnswer)) return asked.answer;
    Question translated;
    translated.SetAnswer(ProjectTranslation::GetTranslation(asked.writtenAnswer));
    return translated.answer;
}

template <class T> void SkinQuizBridge::Set(std::string_view name, const T& value) {
    constexpr VariableType type = std::is_same_v<T, bool>   ? VariableType::Boolean
                                  : std::is_arithmetic_v<T> ? VariableType::Number
                                                            : VariableType::Text;
    // The skin reacts to every variable, and may leave the node.
    if (!IsDestroyed())
        HotspotVariables::SetHotspotVariable(*Get<SkinElement>(), fmt::format("lumo_q_{}", name),
                                             fmt::format("{}", value), type);
}

void SkinQuizBridge::RegisterQuestionHotspot(SkinElement& hotspot, const std::string& nodeId) {
    if (hotspot.hotspot->lumo_question.empty()) return;
    auto& bridge = hotspot.GetObject().Add<SkinQuizBridge>();
    bridge.nodeId = nodeId;
    bridge.question = TheQuiz().questions.GetById(nodeId + "|" + hotspot.hotspot->id);
    if (!bridge.question) return;
    bridge.FindParts();
    TheQuiz().locate.onChanged.Add(bridge, [&bridge] {
        if (bridge.IsOpen()) bridge.TellAreas();
    });
    // The hotspot's variables outlast the node: the user may have left it while the question was open, or a quiz may
    // have been resumed. So they are reset here.
    for (auto& [name, variable] : ElementHotspot::Variables(*hotspot.hotspot->variables))
        if (name.starts_with("lumo_q_answers_") && variable.type == VariableType::Boolean)
            bridge.Set(name.substr(std::string_view("lumo_q_").size()), false);
    bridge.OnEnded();
    bridge.TellQuestion();
}

void SkinQuizBridge::FindParts() {
    for (SkinElement* part : GetObject().GetAllBelow<SkinElement>(true)) {
        std::string id = Lower(part->skin_id);
        auto* cloner = part->Get<SkinElementCloner>();
        if (cloner && id.ends_with("_answer_cloner")) answerCloner = cloner;
        if (cloner && id.ends_with("_questionbuttons")) buttonHandler = part->GetObject().Add<ButtonHandler>();
        if (id.ends_with("_keyboardanchor")) keyboardAnchor = part->GetObject();
        if (auto* input = part->Get<SkinElementInputField>()) inputField = input->GetInputField();
    }
}

void SkinQuizBridge::ShowQuestion(SkinElement& callingElement) {
    SkinElement& hotspot = callingElement.parentHotspot ? *callingElement.parentHotspot : callingElement;
    auto* bridge = hotspot.Get<SkinQuizBridge>();
    if (!bridge || !bridge->OpenQuestion(bridge->nodeId, hotspot.hotspot->id))
        Log::Warning("[SkinQuizBridge ShowQuestion] {} belongs to no hotspot with a question", callingElement.skin_id);
}

bool SkinQuizBridge::ShowQuestion(const std::string& questionId) {
    for (SkinQuizBridge* bridge : World::Get().All<SkinQuizBridge>())
        if (bridge->question && bridge->question->questionid() == questionId)
            return bridge->OpenQuestion(bridge->nodeId, bridge->question->definition.hotspotid);
    return false;
}

void SkinQuizBridge::TellResults() {
    if (!TheQuiz().QuizAvailable()) return;
    for (SkinQuizBridge* bridge : World::Get().All<SkinQuizBridge>())
        if (bridge->question && !bridge->IsResultVisible())
            bridge->TellResult({bridge->question->result.answercorrect, bridge->question->result.answerincomplete});
}

SkinQuizBridge* SkinQuizBridge::Active() { return dynamic_cast<SkinQuizBridge*>(TheQuiz().ActiveView()); }

// Values for the skin.

void SkinQuizBridge::TellQuestion() {
    const QuestionDefinition& asked = question->definition;
    if (inputField && asked.Type().input == AnswerInput::Digits) {
        inputField->SetContent(asked.calculator ? InputField::Content::Sum : InputField::Content::Decimal);
        inputField->useCalculator = asked.calculator;
    }
    TellTexts();
    Set("type", LowerAscii(NameOf(asked.questionMode)));
    Set("points", asked.points);
    Set("hasbuttons", asked.HasButtons());
    Set("maxattempts", TheQuiz().quizSettings.maxattempts);
    TellResult({question->result.answercorrect, question->result.answerincomplete});
}

void SkinQuizBridge::TellTexts() {
    const QuestionDefinition& asked = question->definition;
    Set("question", WithQuizPlaceholders(asked.question));
    Set("title", WithQuizPlaceholders(asked.title));
    Set("intro", WithQuizPlaceholders(asked.introString));
}

void SkinQuizBridge::TellResult(AnswerResult judged) {
    const Result& result = question->result;
    int attempts = int(result.attempts.size()), most = TheQuiz().quizSettings.maxattempts;
    Set("result_correct", judged.correct);
    Set("result_incomplete", judged.incomplete);
    Set("answered", result.answered);
    Set("result_points", result.pointsearned);
    Set("attempts", attempts);
    Set("attemptsremaining", most >= 1 ? std::max(most - attempts, 0) : -1);
    Set("maxattempts_reached", most >= 1 && attempts >= most);
    Set("timeelapsed", result.timeelapsed);
    Set("attemptsuntilcorrect", result.attemptsuntilcorrect);
}

void SkinQuizBridge::TellSelected(std::vector<std::string> keys) {
    for (auto& before : std::exchange(selectedAnswerKeys, keys))
        if (std::ranges::count(keys, before) == 0) Set("answers_" + before + "_selected", false);
    for (auto& key : keys) Set("answers_" + key + "_selected", true);
    Set("answers_selected", keys.empty() ? "" : "," + Join(keys, ",") + ",");
    Set("hasanswer", !keys.empty());
}

void SkinQuizBridge::TellInput(const std::string& typed) {
    if (inputField) inputField->SetText(typed, false);
    Set("input", typed.empty() ? typed : Seal(typed));
    Set("hasanswer", !typed.empty());
}

void SkinQuizBridge::TellAreas() {
    std::vector<CloneItem> rows;
    for (auto& area : TheQuiz().locate.Selected()) rows.push_back({area.id, area.title, area.description});
    int count = int(rows.size());
    if (answerCloner) answerCloner->SetTable(std::move(rows));
    Set("answers_locatecount", count);
    Set("hasanswer", count > 0);
}

void SkinQuizBridge::FillCloner(const std::vector<std::string>& keys, bool draggable) {
    if (!answerCloner)
        return Log::Warning("[SkinQuizBridge] No cloner for answers found for: {}", question->questionid());
    std::vector<CloneItem> rows;
    for (auto& key : keys) rows.push_back({key, WithQuizPlaceholders(*question->definition.answers.Find(key)), {}});
    answerCloner->SetTable(std::move(rows), draggable);
}

// Opening and ending.

void SkinQuizBridge::OnOpened() {
    const QuestionDefinition& asked = question->definition;
    std::vector<std::string> given = AnswerToRestore();
    const std::vector<std::string>& keys = AnswerKeys();
    TellQuestion();
    Set("result_text", "");
    Set("status_text", "");
    if (QuizOutcome::ResolveOpenMode(*question) != QuizOutcome::OpenMode::Normal) OnRefused();
    Set("review_mode", TheQuiz().IsReviewMode());
    Set("correct_answer", TheQuiz().IsReviewMode() ? RightAnswerInWords(asked) : "");
    Set("active", true);

    TellInput(asked.Type().IsTyped() && !given.empty() ? given.front() : "");
    switch (asked.Type().input) {
    case AnswerInput::Choices:
        TellSelected(given);
        FillCloner(keys, false);
        break;
    case AnswerInput::Order:
        FillCloner(keys, true);
        Choose(given);
        Set("hasanswer", true);
        break;
    case AnswerInput::Areas: TellAreas(); break;
    case AnswerInput::None:
    case AnswerInput::Letters:
    case AnswerInput::Digits: break;
    }
    if (buttonHandler) buttonHandler->Populate(asked.buttons);
}

void SkinQuizBridge::SelectAnswer(const std::string& key) {
    if (key.empty()) return;
    bool several = question->definition.answerMode == AnswerMode::More;
    std::vector<std::string> keys = several ? selectedAnswerKeys : std::vector<std::string>();
    if (std::erase(keys, key) == 0) keys.push_back(key);
    TellSelected(std::move(keys));
}

void SkinQuizBridge::Choose(const std::vector<std::string>& answer) {
    const QuestionType& type = question->definition.Type();
    if (type.IsTyped()) TellInput(answer.empty() ? "" : answer.front());
    auto isKey = [this](const std::string& key) { return std::ranges::count(AnswerKeys(), key) > 0; };
    if (type.input == AnswerInput::Choices && std::ranges::all_of(answer, isKey)) TellSelected(answer);
    if (type.input == AnswerInput::Order && std::ranges::is_permutation(AnswerKeys(), answer)) MoveRows(answer);
}

/// Other devices move the rows by their names, which tell at which place each was made: so all make them in one order.
void SkinQuizBridge::MoveRows(const std::vector<std::string>& keys) {
    if (!answerCloner) return;
    for (auto& key : keys)
        for (auto& row : answerCloner->Clones())
            if (row->tag == key) row->GetObject().MoveToLastSibling();
    answerCloner->RepositionAllClones();
}

void SkinQuizBridge::DeselectAnswer(const std::string& polyId) { TheQuiz().locate.DeselectPoly(polyId); }

std::vector<std::string> SkinQuizBridge::GetSelectedAnswer() const {
    AnswerInput input = question->definition.Type().input;
    if (input == AnswerInput::Choices) return selectedAnswerKeys;
    if (input == AnswerInput::Areas) return TheQuiz().locate.SelectedIds();
    std::vector<std::string> answer;
    if (input != AnswerInput::Order) {
        const CustomVariable* typed = HotspotVariables::Find(*Get<SkinElement>(), "lumo_q_input");
        if (typed && !Trim(typed->textValue).empty()) answer.push_back(typed->textValue);
    } else if (answerCloner) {
        for (Object* row : answerCloner->Element().Content().GetObject().Children())
            if (auto* clone = row->Get<SkinElementClone>()) answer.push_back(clone->tag);
    }
    return answer;
}

void SkinQuizBridge::OnJudged(AnswerResult judged) { TellResult(judged); }

void SkinQuizBridge::OnResultShown(const std::string& text) {
    Set("result_text", text);
    Set("result_visible", true);
}

void SkinQuizBridge::OnTranslated(const std::string& result) {
    TellTexts();
    if (!IsOpen()) return;
    if (!result.empty()) Set("result_text", result);
    if (IsAnswered()) return;
    if (TheQuiz().IsReviewMode()) Set("correct_answer", RightAnswerInWords(question->definition));
    AnswerInput input = question->definition.Type().input;
    if (input == AnswerInput::Choices) FillCloner(AnswerKeys(), false);
    if (input != AnswerInput::Order) return;
    std::vector<std::string> rows = GetSelectedAnswer();
    FillCloner(AnswerKeys(), true);
    MoveRows(rows);
}

void SkinQuizBridge::OnEnded() {
    if (buttonHandler) buttonHandler->Cleanup();
    TellSelected({});
    Set("active", false);
    Set("status_text", "");
    Set("result_visible", false);
}

// Typing.

void SkinQuizBridge::ShowKeyboard(VRInputField& field, std::string_view type) {
    bool number = question->definition.Type().input == AnswerInput::Digits;
    field.useCalculator = EqualsIgnoringCase(type, "calculator") || (number && question->definition.calculator);
    if (!field.useCalculator) field.WorkOut(); // other keys can't go on with a sum
    if (number) field.SetContent(field.useCalculator ? InputField::Content::Sum : InputField::Content::Decimal);
    if (OnScreenKeyboard::UseNativeKeyboard()) return;
    field.useKeyboard = !field.useCalculator;
    field.anchorForKeyboardTransform = keyboardAnchor;
    OnScreenKeyboard::Get().HideAll();
    OnScreenKeyboard::Get().ShowKeyboard(field, field.GetWorldAnchorForKeyboard());
}

void SkinQuizBridge::ShowOwnKeyboard(const std::string& type) {
    if (!inputField) return Log::Warning("[SkinQuizBridge ShowKeyboard] No input field element on active hotspot");
    inputField->Activate();
    ShowKeyboard(*inputField, type);
}

} // namespace lumora
