#include "learning/quiz/dialog/QuestionHandler.h"

#include "engine/pointers/Pointers.h"
#include "engine/scene/World.h"
#include "foundation/edition/FontReplacer.h"
#include "foundation/language/LanguageTools.h"
#include "foundation/language/ProjectTranslation.h"
#include "foundation/ports/EventManager.h"
#include "foundation/preferences/Preferences.h"
#include "hotspots/HotspotVR.h"
#include "hotspots/areas/PolygonMesh.h"
#include "hotspots/marks/HotspotMark.h"
#include "learning/quiz/QuizManager.h"
#include "learning/quiz/dialog/AnswerWidgets.h"
#include "learning/quiz/dialog/QuestionCanvas.h"
#include "learning/quiz/dialog/QuestionMedia.h"
#include "media/sound/InterfaceSounds.h"
#include "state/tour/NodeObjects.h"
#include "ui/canvases/CanvasGroupFader.h"
#include "ui/dialogs/DialogPanel.h"
#include "ui/widgets/OnScreenKeyboard.h"
#include "xr/devices/ControllerButtons.h"

namespace lumora {

bool QuestionHandler::Open() {
    const HotspotVR* hotspot = Get<HotspotVR>();
    if (!hotspot) return false;
    // When the hotspot is a copy in a description, finds the original in the picture.
    for (HotspotVR* original : hotspot->parentHotspot ? NodeObjects::All<HotspotVR>() : std::vector<HotspotVR*>())
        if (original->hotspotId == hotspot->hotspotId) return TheQuiz().OpenQuestion(original->GetObject());
    return OpenQuestion(hotspot->nodeId, hotspot->hotspotId);
}

void QuestionHandler::MarkAnswered() {
    if (!TheQuiz().QuizAvailable()) return;
    for (HotspotVR* hotspot : NodeObjects::All<HotspotVR>()) {
        auto asked = TheQuiz().questions.GetById(hotspot->nodeId + "|" + hotspot->hotspotId);
        if (!asked) continue;
        // Where visitors are not told their points, the mark must not tell what was right.
        bool tellsRight = TheQuiz().quizSettings.showscore && !asked->definition.IsSurvey();
        bool solved = tellsRight ? asked->result.answercorrect : asked->result.answered;
        hotspot->SetVisited(solved || !TheQuiz().CanBeAnswered(*asked), !solved);
    }
}

/// The right answer as its user would choose or type it; empty where none is right.
static std::vector<std::string> RightAnswer(const QuestionDefinition& asked) {
    if (asked.IsSurvey()) return {};
    if (asked.Type().IsTyped())
        return {std::string(Trim(Split(ProjectTranslation::GetTranslation(asked.writtenAnswer), "|").front()))};
    if (asked.Type().input == AnswerInput::Areas) return asked.answerList;
    std::vector<std::string> keys;
    for (auto& listed : asked.answerList)
        for (auto& [key, text] : asked.answers)
            if (ComparableKey(key) == listed) keys.push_back(key);
    return keys;
}

/// Says why a question for looking back takes no answer, and which one is right.
std::string QuestionHandler::ReviewWords(const std::vector<std::string>& right) const {
    const QuestionDefinition& asked = question->definition;
    std::string words = LanguageTools::GetTranslation("Quiz/OnlyToRead");
    std::vector<std::string> names;
    for (auto& area : TheQuiz().locate.Selected()) names.push_back(area.title);
    for (auto& part : names.empty() ? right : std::vector<std::string>()) {
        const std::string* text = asked.answers.Find(part);
        names.push_back(text ? *text : part);
    }
    if (names.empty()) return words;
    std::string all = Join(names, asked.answerMode == AnswerMode::Any ? " / " : ", ");
    return words + "\n" + LanguageTools::GetTranslation("Quiz/RightAnswer", {}, {ReadableQuestionText(all)});
}

void QuestionHandler::OnOpened() {
    const QuestionDefinition& asked = question->definition;
    judgement.reset();
    // The dialog is built anew each time, since its texts may contain variables.
    if (canvas) canvas->GetObject().Destroy();
    canvas = QuestionCanvas::Create("QuestionDialog", GetObject());
    canvas->aside = asked.Type().input == AnswerInput::Areas;
    BuildQuestion();
    if (asked.mediaType != MediaType::None) {
        mediaCanvas = QuestionCanvas::Create("QuestionMedia", GetObject());
        mediaCanvas->kept = Rectangle::Create("Frame", mediaCanvas->Content(), QuestionMedia::size);
        QuestionMedia::Show(*mediaCanvas->kept, asked);
    }
    PlaceCanvases();
    // Somebody else may put the headset on, and look elsewhere. The new pose is known in the next frame.
    ControllerButtons::headsetWornEvent.Add(*canvas, [this] {
        After(0, [this] {
            if (IsOpen()) PlaceCanvases(true);
        });
    });
    ShowMark(false);
    ShowQuestion();
    if (answers->Field()) SelectLastAnswer(*answers->Field());
    InterfaceSounds::Play("panel");
}

/// Whoever tries again types in place of the last answer.
void QuestionHandler::SelectLastAnswer(VRInputField& field) {
    auto selectAll = [&field] { field.SetSelection(0, field.Text().size()); };
    selectAll();
    // The press that calls the on-screen keys has put the caret somewhere.
    field.openKeyboard = [&field, selectAll, last = field.Text()] {
        if (field.Text() == last) selectAll();
        OnScreenKeyboard::Get().ShowKeyboard(field, field.GetWorldAnchorForKeyboard());
    };
}

void QuestionHandler::BuildQuestion() {
    constexpr float usualWidth = 600, besidePicture = 400;
    const QuestionDefinition& asked = question->definition;
    asking = QuestionPanel::Create(canvas->Content(), *question, canvas->aside ? besidePicture : usualWidth);
    answers = AnswerWidgets::Create(*asking.panel, asked, AnswerKeys());
    answers->RestoreAnswer(AnswerToRestore());
    answers->SetInputsInteractable(!IsReadOnly());
    if (TheQuiz().IsReviewMode()) {
        std::vector<std::string> right = RightAnswer(asked);
        TheQuiz().Choose(right);
        asking.AddText(ReviewWords(right));
    } else if (IsReadOnly()) {
        TheQuiz().Choose(AnswerToRestore()); // also areas
        if (TheQuiz().StaysRight(*question)) asking.AddText(LanguageTools::GetTranslation("Quiz/StaysRight"));
    }
    asking.AddButtons(asked);
    asking.okButton->GetObject().SetActive(!IsReadOnly());
    asking.okButton->onClick.Add(*this, [this] { ConfirmAnswer(); });
    asking.closeButton->onClick.Add(*this, [this] { Dismiss(); });
    if (answers->Field()) FollowKeys(*answers->Field());
}

void QuestionHandler::ShowQuestion() {
    VRButton& main = IsReadOnly() ? *asking.closeButton : *asking.okButton;
    Selectable* first = IsReadOnly() ? &main : answers->GetObject().GetBelow<Selectable>(true);
    ShowPanel(*asking.panel, main, IsTyped() ? nullptr : first);
    asksForKeys = IsTyped();
    Update();
}

/// In a headset, the side of this heading at which a panel hides fewer of the areas that can be chosen: -1 is the left
/// one.
static float FreerSide(const Object& question, float heading, float degreesAside) {
    // As far as half a panel and half an area reach.
    constexpr float reach = 18;
    auto hidden = [&](float side) {
        return std::ranges::count_if(World::Get().All<PolygonMesh>(), [&](PolygonMesh* area) {
            glm::vec3 way = area->Middle() - question.Position();
            return std::abs(WrapSigned(EulerAngles(LookRotation(way)).y - heading - side * degreesAside)) < reach;
        });
    };
    return hidden(1) < hidden(-1) ? 1 : -1;
}

void QuestionHandler::PlaceCanvases(bool beforeEyes) {
    // In degrees, for a headset: panels stand a little below the eyes, and a medium to their right. When a question
    // asks for a place in the picture, its panel moves aside, and its medium further still; on a screen, the medium is
    // small and at the right edge.
    constexpr float below = 5, mediaAside = 48, pictureFree = 40;
    constexpr glm::vec2 halfOfBoth{312, 0}, rightEdge{470, 0};
    const QuestionDefinition& asked = question->definition;
    glm::vec3 angles = EulerAngles(GetObject().Rotation());
    if ((asked.openinfront || beforeEyes) && Camera::Main())
        angles.y = EulerAngles(Camera::Main()->GetObject().Rotation()).y;
    if (beforeEyes || asked.forcehorizontal || preferences.forceQuestionsHorizontal.Get()) angles.x = below;
    float side = canvas->aside ? FreerSide(GetObject(), angles.y, pictureFree) : 1;
    if (canvas->aside) angles.y += side * pictureFree;
    canvas->direction = Euler(angles.x, angles.y, 0);
    canvas->scale = asked.scale > 0 ? std::clamp(asked.scale, 0.25f, 4.0f) : 1;
    if (!mediaCanvas) return;
    mediaCanvas->direction = Euler(angles.x, angles.y + side * mediaAside * std::sqrt(canvas->scale), 0);
    mediaCanvas->onScreen = canvas->aside ? rightEdge : halfOfBoth;
    if (!canvas->aside) canvas->onScreen = -halfOfBoth;
}

/// Enter and Escape press buttons, since led devices repeat a button's press.
void QuestionHandler::FollowKeys(VRInputField& field) {
    field.onSubmit.Add(*this, [this](auto&) { asking.okButton->OnSubmit(); });
    // Escape also ends typing: then another press closes the question, and nothing typed is lost.
    field.onEndEdit.Add(*this, [this, before = field.Text()](const std::string& typed) {
        if (Input::Down(Key::Escape) && typed == before) asking.closeButton->OnSubmit();
    });
}

bool QuestionHandler::IsTyped() const { return answers->Field() && !IsReadOnly() && VRInputField::IsThereAKeyboard(); }

void QuestionHandler::ShowPanel(Rectangle& panel, VRButton& main, Selectable* firstForKeys) {
    mainButton = main;
    FontReplacer::ChangeFont(panel.GetObject());
    CanvasGroupFader::ShowPanel(panel.GetObject());
    EventManager::onOpened();
    panel.LayOutNow();
    canvas->kept = panel;
    canvas->LateUpdate();
    // A user who has opened the question with keys, or typed its answer, goes on with them.
    Pointers& pointers = Pointers::Get();
    bool withKeys = pointers.Selected() || IsTyped();
    if (!firstForKeys) return;
    if (withKeys && pointers.KeysReach(firstForKeys->GetObject()))
        pointers.Select(&firstForKeys->GetObject());
    else
        pointers.BeginKeysIn(*firstForKeys->GetObject().Parent());
}

/// Only what is seen gets keys. What covers the field may end its typing, too, which then goes on afterwards.
void QuestionHandler::TakeKeys(VRInputField& field) {
    if (!Pointers::Get().KeysReach(field.GetObject()))
        asksForKeys |= field.Active();
    else if (std::exchange(asksForKeys, false) && !field.Active())
        field.AwaitKeys();
}

void QuestionHandler::Update() {
    if (!IsOpen() || IsPutAway()) return;
    if (!IsAnswered() && IsTyped()) TakeKeys(*answers->Field());
    if (asking.okButton) asking.okButton->SetInteractable(!IsReadOnly() && !GetSelectedAnswer().empty());
    if (mainButton && DialogPanel::EnterIsFree() && Pointers::Get().KeysReach(mainButton->GetObject()))
        mainButton->OnSubmit();
}

std::vector<std::string> QuestionHandler::GetSelectedAnswer() const {
    return answers ? answers->GetSelectedAnswer() : std::vector<std::string>();
}

void QuestionHandler::OnJudged(AnswerResult judged) {
    if (!question->definition.IsSurvey()) judgement = judged;
    HideQuestionDialog();
}

void QuestionHandler::OnResultShown(const std::string& text) {
    HideQuestionDialog();
    ShowResultPanel(text);
    InterfaceSounds::Play(!judgement ? "panel" : judgement->correct ? "right" : "wrong");
}

void QuestionHandler::ShowResultPanel(const std::string& text) {
    if (resultPanel) resultPanel->GetObject().Destroy();
    ResultPanel result = ResultPanel::Create(canvas->Content(), *question, judgement, text);
    result.goOnButton->onClick.Add(*this, [this] { CloseResult(); });
    resultPanel = result.panel;
    ShowPanel(*resultPanel, *result.goOnButton, result.goOnButton.Get());
}

void QuestionHandler::OnTranslated(const std::string& result) {
    if (!IsOpen()) return;
    if (!result.empty()) return ShowResultPanel(result);
    if (IsAnswered()) return;
    std::vector<std::string> chosen = GetSelectedAnswer();
    asking.panel->GetObject().Destroy();
    BuildQuestion();
    Choose(chosen);
    ShowQuestion();
}

void QuestionHandler::Choose(const std::vector<std::string>& answer) {
    if (answers) answers->RestoreAnswer(answer);
}

void QuestionHandler::HideQuestionDialog() {
    CanvasGroupFader::HidePanel(asking.panel->GetObject());
    if (mediaCanvas) mediaCanvas->GetObject().Destroy();
}

void QuestionHandler::OnEnded() {
    Object* selected = Pointers::Get().Selected();
    bool withKeys = selected && selected->IsBelow(canvas->GetObject());
    HideQuestionDialog();
    if (resultPanel) CanvasGroupFader::HidePanel(resultPanel->GetObject());
    ShowMark(true);
    auto* mark = GetObject().GetBelow<HotspotMark>(true);
    if (withKeys) Pointers::Get().Select(mark ? &mark->Handler().GetObject() : nullptr);
    MarkAnswered();
}

void QuestionHandler::OnPutAway(bool away) {
    for (auto& part : {canvas, mediaCanvas})
        if (part) part->putAway = away;
    ShowMark(away);
    if (away && Pointers::Get().Selected() && Pointers::Get().Selected()->IsBelow(canvas->GetObject()))
        Pointers::Get().Select(nullptr);
    asksForKeys = IsTyped();
}

/// Hides the mark itself and not the child "Visual", which scripts show and hide.
void QuestionHandler::ShowMark(bool shown) const {
    if (auto* mark = GetObject().GetBelow<HotspotMark>(true)) mark->Facing().GetObject().SetActive(shown);
}

} // namespace lumora
