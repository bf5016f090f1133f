#include "learning/quiz/dialog/AnswerWidgets.h"

#include "engine/pointers/Pointer.h"
#include "engine/ui/ScrollView.h"
#include "foundation/edition/Customization.h"
#include "foundation/language/LanguageTools.h"
#include "foundation/language/ProjectTranslation.h"
#include "learning/quiz/QuizManager.h"
#include "learning/quiz/QuizOutcome.h"
#include "learning/quiz/dialog/OrderListDragController.h"
#include "state/skin/SkinPlaceholders.h"
#include "ui/canvases/PanelCanvas.h"
#include "ui/canvases/ScreenEdges.h"
#include "ui/look/Look.h"
#include "ui/widgets/OrderSynchronizer.h"
#include "ui/widgets/ScrollHelpers.h"
#include "ui/widgets/ScrollingColumn.h"

namespace lumora {

namespace {
struct KeepsKeys : Component, KeptWhileLooking {};
} // namespace

std::string ReadableQuestionText(const std::string& text) {
    constexpr size_t longest = 4000;
    std::string filled =
        SkinPlaceholders::FormatSealed(QuizOutcome::ResolveTextPlaceholders(ProjectTranslation::GetTranslation(text)));
    return CutUtf16(SkinPlaceholders::ForReaders(filled), longest);
}

AnswerWidgets& AnswerWidgets::Create(Rectangle& panel, const QuestionDefinition& question,
                                     const std::vector<std::string>& keys) {
    Object& object = Rectangle::Create("Answers", AddScrollingColumn("View", panel)).GetObject();
    object.GetAbove<ScrollView>(true)->GetObject().Add<ScrollWatcher>().sendToLocked = false;
    auto& list = object.Add<OrderList>();
    list.column = list.fillAcross = true;
    list.spacing = 8;
    auto& widgets = object.Add<AnswerWidgets>();
    widgets.input = question.Type().input;
    switch (widgets.input) {
    case AnswerInput::None: break;
    case AnswerInput::Choices: widgets.AddToggles(question, keys); break;
    case AnswerInput::Order: widgets.AddOrderItems(question, keys); break;
    case AnswerInput::Areas: widgets.AddLocateStatus(); break;
    case AnswerInput::Letters:
    case AnswerInput::Digits: widgets.AddField(question); break;
    }
    return widgets;
}

void AnswerWidgets::Update() {
    // In a panel higher than the screen, everything would be too small to read.
    constexpr float fewestRows = 3 * 64 - 8;
    float highestPanel = PanelCanvas::usualSize.y * (1 - ScreenEdges::taken.y) - 48;
    Rectangle& column = *GetObject().Parent()->Get<Rectangle>();
    const Object& view = *column.GetObject().Parent();
    float others = view.Parent()->Get<Rectangle>()->Size().y - view.Get<Rectangle>()->Size().y;
    FitScrollingColumn(column, std::max(highestPanel - others, fewestRows));
}

void AnswerWidgets::AddToggles(const QuestionDefinition& question, const std::vector<std::string>& keys) {
    for (auto& key : keys) {
        VRToggle& toggle = Look::AddAnswer("MC-Answer-" + Replace(key, "/", "_"), *Get<Rectangle>(), {},
                                           question.answerMode != AnswerMode::More);
        toggle.GetObject().GetBelow<Label>(true)->SetText(ReadableQuestionText(*question.answers.Find(key)));
        toggle.toggleName = key;
        toggle.toggleId = int(std::ranges::find(question.answers, key, &OrderedMap<std::string>::Entry::first) -
                              question.answers.begin());
    }
}

void AnswerWidgets::AddOrderItems(const QuestionDefinition& question, const std::vector<std::string>& keys) {
    GetObject().Add<OrderSynchronizer>();
    for (auto& key : keys) {
        auto& item = OrderListDragController::Create(Replace(key, "/", "_"), *Get<OrderList>());
        item.text->SetText(ReadableQuestionText(*question.answers.Find(key)));
        orderKeys.emplace_back(item.GetObject(), key);
    }
}

void AnswerWidgets::AddField(const QuestionDefinition& question) {
    constexpr int mostLetters = 500;
    bool number = input == AnswerInput::Digits;
    field = Look::AddField("Field", *Get<Rectangle>(), 0, number ? "Quiz/TypeNumber" : "Quiz/TypeText");
    field->AddColours(*field->Get<Plate>(), Customization::Get().colorSettings.questionInputFieldColors);
    field->SetMaxLength(mostLetters);
    field->GetObject().Add<KeepsKeys>();
    field->shared = !QuizManager::KeepsNameBack(question);
    field->useCalculator = number && question.calculator;
    if (number) field->SetContent(question.calculator ? InputField::Content::Sum : InputField::Content::Decimal);
    field->useKeyboard = !field->useCalculator;
    field->calculatorAtLeft = question.mediaType != MediaType::None;
}

void AnswerWidgets::AddLocateStatus() {
    Label& status = Look::AddText("Status", *Get<Rectangle>(), {}, Look::name, Look::mist);
    LocateSelection& locate = QuizManager::The().locate;
    auto count = [&status, &locate] {
        status.SetText(LanguageTools::GetTranslation("Quiz/Selected", {}, {std::to_string(locate.Selected().size())}));
    };
    locate.onChanged.Add(status, count);
    count();
}

void AnswerWidgets::RestoreAnswer(const std::vector<std::string>& given) {
    if (field) field->SetText(given.empty() ? "" : given.front(), false);
    for (VRToggle* toggle : GetObject().GetAllBelow<VRToggle>(true))
        toggle->SetOn(std::ranges::count(given, toggle->toggleName) > 0, false);
    for (auto& wanted : given)
        for (auto& [item, key] : orderKeys)
            if (key == wanted) item->MoveToLastSibling();
}

std::vector<std::string> AnswerWidgets::GetSelectedAnswer() const {
    if (input == AnswerInput::Areas) return QuizManager::The().locate.SelectedIds();
    std::vector<std::string> answer;
    if (field && !Trim(field->Text()).empty()) answer.push_back(field->Text());
    for (Object* row : GetObject().Children())
        for (auto& [item, key] : orderKeys)
            if (item == row) answer.push_back(key);
    // The answer lists the keys in the author's order, however the rows were shuffled.
    auto toggles = GetObject().GetAllBelow<VRToggle>(true);
    std::ranges::sort(toggles, {}, &VRToggle::toggleId);
    for (VRToggle* toggle : toggles)
        if (toggle->IsOn()) answer.push_back(toggle->toggleName);
    return answer;
}

void AnswerWidgets::SetInputsInteractable(bool on) {
    for (Selectable* input : GetObject().GetAllBelow<Selectable>(true)) input->SetInteractable(on);
}

} // namespace lumora
