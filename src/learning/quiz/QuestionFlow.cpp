#include "learning/quiz/QuestionFlow.h"

#include "LUMO-Skin-Core/SealedText.h"
#include "engine/base/Log.h"
#include "engine/base/Texts.h"
#include "foundation/language/ProjectTranslation.h"
#include "foundation/ports/InteractionRule.h"
#include "foundation/values/ScenePaths.h"
#include "foundation/values/StoredRecord.h"
#include "learning/quiz/QuizManager.h"
#include "learning/quiz/QuizOutcome.h"
#include "learning/quiz/QuizUtils.h"
#include "learning/quiz/SamePerson.h"
#include "scripts/LUMOCommands.h"
#include "scripts/ScriptReader.h"
#include "scripts/VRScript.h"
#include "state/tour/TourState.h"
#include "ui/widgets/OnScreenKeyboard.h"
#include "ui/widgets/VRInputField.h"

namespace lumora {

static void TellOfBrokenQuestion(const std::string& nodeId, const std::string& hotspotId) {
    const std::string& title = TourState::NodeValues(nodeId)["userdata_title"];
    QuizUtils::ShowError(fmt::format("Invalid question, please check JSON validity of hotspot {} in node: {}{}",
                                     hotspotId, nodeId, title.empty() ? "" : " (" + title + ")"),
                         "[QuestionHandler Open]");
}

void VisitMembers(QuestionFlow::Shown& shown, auto visit) {
    visit("node", shown.node);
    visit("hotspot", shown.hotspot);
    visit("answer", shown.answer);
    visit("readOnly", shown.readOnly);
    visit("answered", shown.answered);
    visit("correct", shown.correct);
    visit("incomplete", shown.incomplete);
    visit("result", shown.result);
    visit("text", shown.text);
    visit("keys", shown.keys);
}

static std::optional<QuestionFlow::Shown> ReadShown(std::string_view json) {
    try {
        return StoredRecord::Read<QuestionFlow::Shown>(ParseJson(json).value_or(Json()));
    } catch (const Json::exception&) {
        Log::Error("[QuestionFlow] The state can not be read: {:.200}", json);
        return {};
    }
}

static bool IsRepeated() { return GuidedSession::Unsent::Now() == GuidedSession::Reach::Repeated; }

void QuestionFlow::Awake() {
    ProjectTranslation::onLanguageChanged.Add(*this, [this] { FollowLanguage(); });
}

QuizManager& QuestionFlow::TheQuiz() { return QuizManager::The(); }

bool QuestionFlow::IsOpen() const { return TheQuiz().ActiveView() == this; }

bool QuestionFlow::IsReadOnly() const { return readOnly || TheQuiz().IsReviewMode(); }

std::vector<std::string> QuestionFlow::AnswerToRestore() const {
    return TheQuiz().quizSettings.resetonretry ? std::vector<std::string>() : question->result.userAnswer;
}

bool QuestionFlow::HasInput() const {
    if (!IsOpen() || confirmed) return false;
    std::vector<std::string> answer = GetSelectedAnswer();
    // Rows that have to be put in order always stand in some order.
    return !answer.empty() && (question->definition.Type().input != AnswerInput::Order || answer != answerKeys);
}

bool QuestionFlow::OpenQuestion(const std::string& nodeId, const std::string& hotspotId) {
    QuizManager& quiz = TheQuiz();
    if (IsOpen()) return PutAway(false), true;
    if (endFrame == Time::Frame() && !imitated) return true;
    std::string id = nodeId + "|" + hotspotId;
    if (quiz.IsBroken(id)) return TellOfBrokenQuestion(nodeId, hotspotId), true;
    question = quiz.questions.GetById(id);
    if (!question) {
        Log::Warning("[QuestionFlow Open] Question not found: {}", id);
        return false;
    }
    if (IQuestionView* other = quiz.ActiveView()) other->CancelQuestion();
    // The scripts of the other question may have opened a third one, or another node.
    if (quiz.ActiveView() || IsDestroyed()) return true;

    QuizOutcome::OpenMode mode = QuizOutcome::ResolveOpenMode(*question);
    if (imitated && quiz.IsAside())
        mode = imitated->readOnly ? QuizOutcome::OpenMode::ReadOnly : QuizOutcome::OpenMode::Normal;
    if (mode == QuizOutcome::OpenMode::Refuse) {
        if (quiz.IsTimeUp())
            quiz.TellThatTimeIsUp(true);
        else
            Log::Info("[QuestionFlow Open] Max attempts reached for: {}", id);
        OnRefused();
        return true;
    }
    readOnly = mode == QuizOutcome::OpenMode::ReadOnly;
    confirmed = resultVisible = putAway = false;
    pendingResultText.clear();
    answerKeys.clear();
    for (auto& [key, text] : question->definition.answers)
        if (!text.empty()) answerKeys.push_back(key);
    if (imitated && std::ranges::is_permutation(imitated->keys, answerKeys))
        answerKeys = imitated->keys;
    else if (question->definition.randomize || quiz.quizSettings.randomize)
        ShuffleList(answerKeys, question->questionid());
    awaited.Stop();
    begun = false;
    quiz.BeginQuestion(question, *this);
    if (IsOpen()) OnOpened();
    if (IsOpen()) othersAnswer = GetSelectedAnswer();
    auto* before = question->definition.actions.Find("before");
    if (before && IsOpen() && !imitated) ExecuteQuestionActions(*before);
    return true;
}

void QuestionFlow::ConfirmAnswer() {
    if (!CanBeConfirmed()) return;
    if (IsRepeated()) return AwaitAnswer();
    // What is typed may still be a sum.
    for (VRInputField* field : GetObject().GetAllBelow<VRInputField>(true)) field->WorkOut();
    if (SamePerson::Instance() && TheQuiz().IsOtherName(GetSelectedAnswer())) return AskWhoAnswers();
    TheQuiz().TellAnswer(GetState());
    std::vector<std::string> answer = GetSelectedAnswer();
    if (answer.empty()) return Log::Info("[QuestionFlow ConfirmAnswer] No answer selected");
    Give(std::move(answer));
}

void QuestionFlow::AskWhoAnswers() {
    SamePerson::The().Ask(
        [self = Ref(this), name = GetSelectedAnswer(), reach = GuidedSession::Unsent::Now()](std::optional<bool> same) {
            if (!self || !same || !self->CanBeConfirmed()) return;
            GuidedSession::Unsent unsent(reach);
            if (!*same) TheQuiz().BeginFor(name.front());
            if (!self || !self->CanBeConfirmed()) return;
            TheQuiz().TellAnswer(self->GetState());
            self->Give(name);
        });
}

bool QuestionFlow::AwaitsAnswer() const {
    return awaited.Running() || (!confirmed && SamePerson::Instance() && SamePerson::The().IsAsking());
}

void QuestionFlow::Give(std::vector<std::string> answer) {
    confirmed = true;
    PutAway(false);
    OnScreenKeyboard::Get().HideAll();
    if (auto& variable = question->definition.savetovariable; !variable.empty() && VRScript::globalControl)
        VRScript::globalControl->SetScriptVariable(variable, "=", "\"" + Seal(Join(answer, ",")) + "\"");
    // The skin has reacted to that variable, and may have closed the question.
    if (!IsOpen()) return;
    TheQuiz().CheckAndScoreAnswer(std::move(answer), [self = Ref(this)](AnswerResult judged) {
        if (self) self->ProcessOutcome(judged);
    });
}

// Another user's answer.

bool QuestionFlow::IsPersonal() const {
    return TheQuiz().IsTryingAgain() || (question->definition.AsksForUser() && !TheQuiz().IsAside());
}

void QuestionFlow::Imitate(const std::function<void()>& action) {
    Ref<QuestionFlow> self = this;
    std::vector<std::string> own = GetSelectedAnswer();
    begun |= own != othersAnswer || IsPersonal() || HasOwnAnswer();
    action();
    if (!self || !CanBeConfirmed()) return;
    if (!begun)
        othersAnswer = GetSelectedAnswer();
    else if (GetSelectedAnswer() != own)
        TheQuiz().Choose(own);
}

/// The whole answer follows the click that gives it. An older device sends none.
void QuestionFlow::AwaitAnswer() {
    constexpr double longestWay = 1;
    if (awaited.Running() || IsPersonal()) return;
    awaited = TheQuiz().After(longestWay, GuidedSession::Unsent::Later([self = Ref(this)] {
                                  if (self) self->GiveForAll();
                              }));
}

void QuestionFlow::TakeAnswer(std::string_view json) {
    auto given = ReadShown(json);
    if (!given || !TakesAnswers() || given->node + "|" + given->hotspot != question->questionid()) return;
    awaited.Stop();
    if (given->answer.empty() || IsPersonal()) return;
    if (!HasOwnAnswer()) TheQuiz().Choose(given->answer);
    GiveForAll();
}

bool QuestionFlow::HasOwnAnswer() const {
    return !TheQuiz().IsAside() && question->result.answered && (!question->result.byLeader || readOnly);
}

void QuestionFlow::GiveForAll() {
    if (!TakesAnswers()) return;
    if (!HasOwnAnswer()) {
        std::vector<std::string> answer = GetSelectedAnswer();
        return answer.empty() ? void() : Give(std::move(answer));
    }
    ShowAsAnswered({question->result.answercorrect, question->result.answerincomplete});
    std::string script = QuizOutcome::BuildFinalActions(*question, judgedAs);
    QuizOutcome::ChooseDispatch(script) == QuizOutcome::Dispatch::ShowResultDeferred ? ShowResult({}) : CloseResult();
}

void QuestionFlow::ShowAsAnswered(AnswerResult judged) {
    confirmed = true;
    PutAway(false);
    judgedAs = judged;
    pendingResultText = QuizOutcome::BuildResultText(*question, judged);
    OnJudged(judged);
}

void QuestionFlow::ProcessOutcome(AnswerResult judged) {
    using enum QuizOutcome::Dispatch;
    judgedAs = judged;
    pendingResultText = QuizOutcome::BuildResultText(*question, judged);
    std::string script = QuizOutcome::BuildFinalActions(*question, judged);
    QuizOutcome::Dispatch dispatch = QuizOutcome::ChooseDispatch(script);
    OnJudged(judged);
    if (dispatch == EndThenActions || dispatch == EndSilently) EndQuestion(false);
    ExecuteQuestionActions(script);
    if (dispatch == ActionsThenEnd) EndQuestion(false);
    if (dispatch == ShowResultDeferred && IsOpen() && !resultVisible) StartRoutine(EndWithoutResult());
}

/// Ends the question when no result comes: a script may show it only under some condition, and the question would stay
/// open unseen.
Routine QuestionFlow::EndWithoutResult() {
    Ref<ElementControl> owner = Get<ElementControl>();
    co_await Until([owner] { return !owner || VRScript::Running(owner.Get()).empty(); });
    if (confirmed && !resultVisible) EndQuestion(false);
}

void QuestionFlow::ShowResult(std::string text) {
    if (!IsOpen()) return;
    scriptsText = text;
    if (text.empty()) text = pendingResultText;
    if (text.empty()) return CloseResult();
    resultVisible = true;
    OnResultShown(text);
}

void QuestionFlow::FollowLanguage() {
    if (!question) return;
    if (!pendingResultText.empty()) pendingResultText = QuizOutcome::BuildResultText(*question, judgedAs);
    const std::string& text = scriptsText.empty() ? pendingResultText : scriptsText;
    OnTranslated(resultVisible ? text : std::string());
}

void QuestionFlow::Conclude() {
    auto* owner = Get<ElementControl>();
    auto waiting = owner ? VRScript::Running(owner) : std::vector<ScriptRunInfo>();
    CloseResult();
    for (auto& script : waiting) {
        auto commands = ReadScript(script.commandString);
        for (size_t next = script.completedCommands + 1; next < commands.size(); next++)
            LUMOCommands::Execute(owner, commands[next].name, commands[next].parameters);
    }
}

void QuestionFlow::CancelQuestion() {
    // If an answer was given, its consequences come first.
    TheQuiz().SettleAnswer();
    EndQuestion(true);
}

void QuestionFlow::Dismiss() {
    TheQuiz().SettleAnswer();
    GuideHoldsControls() && !IsRepeated() && CanBeConfirmed() ? PutAway(true) : CancelQuestion();
}

void QuestionFlow::PutAway(bool away) {
    if (std::exchange(putAway, away) != away) OnPutAway(away);
}

void QuestionFlow::EndQuestion(bool isCancelled) {
    TheQuiz().SettleAnswer();
    if (!IsOpen()) return;
    endFrame = Time::Frame();
    resultVisible = false;
    OnScreenKeyboard::Get().HideAll();
    TheQuiz().LeaveQuestion();
    for (auto& script : QuizOutcome::EndActions(question->definition, isCancelled)) ExecuteQuestionActions(script);
    if (!IsDestroyed()) OnEnded();
    TheQuiz().OnQuestionClosed(*question);
}

std::string QuestionFlow::GetState() const {
    Shown shown{question->definition.nodeid, question->definition.hotspotid, GetSelectedAnswer(), readOnly};
    shown.answered = confirmed && !TheQuiz().IsSavingAnswer();
    shown.correct = judgedAs.correct;
    shown.incomplete = judgedAs.incomplete;
    shown.result = resultVisible;
    if (resultVisible) shown.text = Unseal(scriptsText);
    shown.keys = answerKeys;
    return WriteJson(StoredRecord::Write(shown));
}

void QuestionFlow::SetState(std::string_view json) {
    imitated = ReadShown(json);
    if (!imitated) return;
    OpenQuestion(imitated->node, imitated->hotspot);
    Shown shown = *std::exchange(imitated, {});
    if (!IsOpen() || confirmed || (IsReadOnly() && !TheQuiz().IsAside())) return;
    bool keepsOwn = IsPersonal() || (GuideHoldsControls() && HasOwnAnswer());
    if (!keepsOwn) TheQuiz().Choose(shown.answer);
    othersAnswer = GetSelectedAnswer();
    if (!shown.answered) return;
    TheQuiz().UpdateScore(); // the result tells it
    ShowAsAnswered({shown.correct, shown.incomplete});
    if (shown.result) ShowResult(shown.text.empty() ? "" : Seal(shown.text));
}

void QuestionFlow::ExecuteQuestionActions(const std::string& script) {
    auto* owner = Get<ElementControl>();
    if (owner && !IsDestroyed() && !script.empty()) owner->ExecuteCommands(question->definition.hotspotid, script);
}

} // namespace lumora
