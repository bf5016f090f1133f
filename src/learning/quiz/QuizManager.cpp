#include "learning/quiz/QuizManager.h"

#include "engine/base/Log.h"
#include "engine/scene/MethodTable.h"
#include "engine/scene/World.h"
#include "foundation/edition/Customization.h"
#include "foundation/language/LanguageTools.h"
#include "foundation/language/ProjectTranslation.h"
#include "foundation/ports/Dialogs.h"
#include "foundation/ports/EventManager.h"
#include "foundation/ports/InteractionRule.h"
#include "foundation/ports/StateManager.h"
#include "foundation/preferences/UserName.h"
#include "hotspots/HotspotVR.h"
#include "hotspots/areas/PolygonHandler.h"
#include "learning/quiz/OfflinePlayer.h"
#include "learning/quiz/QuizOutcome.h"
#include "learning/quiz/QuizScripting.h"
#include "learning/quiz/QuizUtils.h"
#include "learning/quiz/SamePerson.h"
#include "learning/quiz/SavedQuizzes.h"
#include "learning/quiz/dialog/QuestionHandler.h"
#include "learning/quiz/questions/AuthoredQuotes.h"
#include "learning/quiz/questions/QuestionParser.h"
#include "learning/quiz/skin/SkinQuizBridge.h"
#include "learning/reports/QuizReporter.h"
#include "skin/logic/ScriptNames.h"
#include "skin/reading/SkinCreator.h"
#include "state/skin/SkinPlaceholders.h"
#include "state/skin/SkinVariables.h"
#include "state/tour/NodeObjects.h"
#include "state/tour/NodeState.h"
#include "tour/TourManager.h"
#include "ui/keyboard/WebKeyboardManager.h"
#include "xr/pointing/ControllerHandler.h"

#include <nlohmann/json.hpp>

namespace lumora {

// The ways of a led device to leave a question with its guide: who reads the reply to an own answer goes on reading
// while the guide only closes the question.
[[maybe_unused]] static const bool questionsCloseForAll[] = {
    MethodTable::AddRepeatable<QuizManager>("CancelQuestion",
                                            [](QuizManager& quiz, auto) {
                                                IQuestionView* open = quiz.ActiveView();
                                                if (open && !open->IsAnswered()) open->CancelQuestion();
                                            }),
    MethodTable::AddRepeatable<QuizManager>("CloseResult",
                                            [](QuizManager& quiz, auto) {
                                                IQuestionView* open = quiz.ActiveView();
                                                if (open && open->IsResultVisible()) open->CloseResult();
                                            }),
};
[[maybe_unused]] static const bool answerIsForAll =
    MethodTable::AddRepeatable<QuizManager>("TakeAnswer", [](QuizManager& quiz, std::string_view state) {
        if (IQuestionView* open = quiz.ActiveView()) open->TakeAnswer(state);
    });

static void SetQuizVariable(std::string_view name, std::string_view value) {
    SkinVariables::SetVariableValue(name, VariableOperation::Set, value, true, true);
}

/// Reports mistakes in questions. The author gets all of them; a visitor, who has to close each message, only the first
/// ones.
static void TellOfMistakes(const std::vector<std::string>& mistakes) {
    constexpr size_t mostShown = 3;
    for (size_t at = 0; at < mistakes.size(); at++)
        QuizUtils::ShowError(mistakes[at], "[QuestionParser]", at < mostShown);
}

/// Tells the author which elements and variables the node's questions name that don't exist. By now the skin stands.
static void TellOfUnknownNames(const QuestionStore& questions, const std::string& node) {
    for (auto& question : questions) {
        auto& asked = question->definition;
        if (asked.nodeid != node) continue;
        for (auto& mistake : ScriptNames::FindMistakesInText(asked.question))
            EventManager::onAuthorError(fmt::format("The question {} {}", asked.questionid, mistake));
        for (auto& [key, script] : asked.actions)
            for (auto& mistake : ScriptNames::FindMistakes(script))
                EventManager::onAuthorError(fmt::format("The question {} has a mistake in its script \"{}\": {}",
                                                        asked.questionid, key, mistake));
    }
}

/// Removes the questions of right eyes: a pair of nodes shows the left eye's marks to both eyes, so nobody could open
/// them.
static void DropRightEyes(std::vector<Question>& questions) {
    std::set<std::string_view> rightEyes;
    for (auto& nodes : TourState::open.eyeNodePairs)
        if (nodes.size() > 1) rightEyes.insert(nodes.back());
    std::erase_if(questions, [&](const Question& question) { return rightEyes.contains(question.nodeid); });
}

QuizManager& QuizManager::Build() {
    Object& object = Object::Create("Quiz");
    auto& quiz = object.Add<QuizManager>();
    object.Add<QuizScripting>();
    object.Add<OfflinePlayer>();
    object.Add<SamePerson>();
    return quiz;
}

void QuizManager::Awake() {
    if (!Claim(*this)) return;
    PlugIn();
    EventManager::onTourConfigLoaded.Add(*this, [this](auto&, auto&) {
        if (TourState::open.tourHasQuestions && Customization::Get().appSettings.allowElearning) ParseQuestions();
    });
    EventManager::onTourExtrasLoaded.Add(*this, [this](auto& node, auto&) {
        QuestionHandler::MarkAnswered();
        TellOfUnknownNames(questions, node);
    });
    EventManager::onResetPanorama.Add(*this, [this] { AbandonQuestion(); });
    EventManager::onResetTour.Add(*this, [this] {
        ResetAll();
        if (givingUp || StateManager::IsMenu()) Tell(onLessonOver);
    });
    for (auto* name : {&preferences.chosenUserName, &preferences.serverUserName, &preferences.userName})
        name->onChange.Add(*this, [this](Scope) { FollowUserName(); });
    SkinCreator::onHotspotBuilt.Add(*this, SkinQuizBridge::RegisterQuestionHotspot);
}

void QuizManager::Update() {
    run.session.FollowClock();
    if (unsettled && stateStore.IsSaved()) SettleAnswer();
    if (activeView && activeView->IsPutAway() && !GuideHoldsControls()) activeView->CancelQuestion();
    if (leftView && !GuidedSession::Get().Status().leaderAsks) GoOnWithGuide();
    if (run.snapshotIsSpent && !QuizReporter::IsWriting()) DeleteSpentSnapshot();
    // A script may have given points.
    if (QuizAvailable() && LatestScore().raw != toldScore) onScore(toldScore = LatestScore().raw);
    // The report of a quiz that was completed before the break needs the tour to be loaded.
    if (!run.session.IsRunning() || !NodeState::extrasLoaded) return;
    if (std::exchange(resumed, false)) EndAfterBreak();
    if (!run.timeLimitHandled && run.session.IsTimeLimitExceeded(quizSettings.timelimit)) HandleTimeLimit();
}

void QuizManager::OnPause(bool paused) {
    if (!paused) return;
    DeleteSpentSnapshot();
    stateStore.SaveSnapshotIfInProgress();
    stateStore.Flush();
}

void QuizManager::OnQuit() {
    SettleAnswer();
    // Who leaves at the last result has finished the quiz.
    if (run.session.IsRunning() && QuizCompleted() && activeView && activeView->IsAnswered()) activeView->Conclude();
    QuizReporter::Finish();
    OnPause(true);
}

void QuizManager::OnFocus(bool focused) {
    if (!focused) stateStore.SaveSnapshotIfInProgress();
}

// State.

bool QuizManager::QuizCompleted() const {
    return QuizAvailable() &&
           float(answeredCount) / float(questions.Count()) >= std::min(quizSettings.completionthreshold, 1.0f);
}

bool QuizManager::QuizPassed() const {
    QuizScore score = LatestScore();
    if (run.masteryScore < 0 || score.max <= 0) return QuizCompleted() && score.raw >= quizSettings.scoretopass;
    // A course asks for points alone: at the end it is passed with enough of them, whatever was left out.
    return (QuizCompleted() || Clock().HasEnded()) && score.Share() >= run.masteryScore;
}

float QuizManager::ScoreToPass() const {
    return run.masteryScore < 0 ? quizSettings.scoretopass : float(run.masteryScore) * GetMaxScore();
}

bool QuizManager::HasAttemptsRemaining(const QuestionRuntime& question) const {
    if (!quizSettings.allowretry) return !question.result.answered;
    return quizSettings.maxattempts < 1 || std::ssize(question.result.attempts) < quizSettings.maxattempts;
}

bool QuizManager::IsTimeUp() const {
    return run.timeLimitHandled && run.session.HasEnded() && quizSettings.timelimitaction == "submit" &&
           !quizSettings.resetonretry;
}

void QuizManager::TellThatTimeIsUp(bool wantsMore) const {
    std::string text = LanguageTools::GetTranslation("Quiz/TimeUpText");
    if (wantsMore && TourManager::TourDialogAllowed()) text += "\n" + LanguageTools::GetTranslation("Quiz/TimeUpAgain");
    Dialogs::Get().ShowError(text, LanguageTools::GetTranslation("Quiz/TimeUp"), 0, {}, {}, "#B9CCCF");
}

bool QuizManager::CanBeAnswered(const QuestionRuntime& question) const {
    return HasAttemptsRemaining(question) && !IsTimeUp();
}

bool QuizManager::StaysRight(const QuestionRuntime& question) const {
    // Whoever opens a question of a quiz that resets itself has begun anew.
    return run.toldAsPassed && question.result.answercorrect && !quizSettings.resetonretry;
}

QuizScore QuizManager::LatestScore() const {
    return questionScore.With(SkinVariables::GetNumber("lumo_quiz_deltascore"));
}

float QuizManager::GetScore() const { return aside ? liveTotalScore : LatestScore().raw; }

std::string QuizManager::GetState() const {
    return WriteJson(Json{{"questionState", int(ActiveQuestionMode())}, {"userScore", LatestScore().raw}});
}

void QuizManager::SetState(std::string_view json) {
    // This comes after all parts of a watched quiz.
    if (aside) ShowResults();
    // An older version doesn't tell those.
    auto state = ParseJson(json);
    if (!state || !Fill(*state, "userScore", liveTotalScore))
        Log::Error("[QuizManager SetState] The state can not be read: {:.200}", json);
}

// Start and end.

void QuizManager::ParseQuestions() {
    auto parsed = QuestionParser::ParseAll(TourState::open.hotspotsDict, SkinPlaceholders::nodeOrder,
                                           TourState::open.currentXmlString);
    // The parser has rewritten these.
    ProjectTranslation::AddRewritten([](std::string text) { return Replace(std::move(text), "#(", "$("); });
    ProjectTranslation::AddRewritten([](std::string text) { return WithPlainQuotes(text); });
    questions.Clear();
    brokenQuestions.clear();
    DropRightEyes(parsed.questions);
    for (const Question& question : parsed.questions)
        if (!question.isValid)
            brokenQuestions.insert(question.questionid);
        else if (!questions.ContainsId(question.questionid)) // a second question with the same id could never be opened
            questions.Add(question.ToRuntime());
    quizSettings = std::move(parsed.settings);
    quizSettings.Initialize();
    tourHasEndQuiz = parsed.hasEndQuiz;
    tourHasCreateReport = parsed.hasCreateReport;
    TellOfMistakes(parsed.errors);
    if (QuizAvailable()) Resume();
}

void QuizManager::ShowResults() {
    UpdateScore();
    QuestionHandler::MarkAnswered();
    SkinQuizBridge::TellResults();
}

void QuizManager::Resume() {
    resumed = !aside && stateStore.TryRestore();
    ShowResults();
    if (resumed) Tell(OnQuizResumed);
}

void QuizManager::StartQuiz() {
    ResetScore();
    RestoreTimeLimit();
    run.session.TryStart();
    Tell(OnQuizStarted);
}

void QuizManager::RestoreTimeLimit() {
    run.timeLimitHandled = false;
    SetQuizVariable("lumo_quiz_timelimitexceeded", "False");
}

void QuizManager::StartOrGoOn() {
    if (run.session.IsRunning() || aside) return;
    bool goesOn = run.session.HasEnded() && !quizSettings.resetonretry;
    if (goesOn && answeredCount > 0) {
        run.endedSession = run.session;
        return run.session.GoOn();
    }
    run.session.Reset();
    if (!goesOn) return StartQuiz();
    run.session.TryStart();
    Tell(OnQuizStarted);
}

void QuizManager::StopLookingBack() {
    if (run.endedSession) run.session = *std::exchange(run.endedSession, {});
}

void QuizManager::EndQuiz(WallTime when) {
    SettleAnswer();
    StopLookingBack();
    if (quizSettings.timelimit > 0 && quizSettings.timelimitaction == "submit")
        when = std::min(when, run.session.TimeAfter(quizSettings.timelimit));
    bool endsForGood = run.session.TryEnd(when) && !leavingTour;
    UpdateScore();
    if (aside) return;
    // A visitor who opened a question and left the tour has nothing to report.
    if (answeredCount > 0 || !leavingTour) Report(endsForGood);
    Tell(OnQuizEnded);
    run.snapshotIsSpent = run.session.HasEnded();
    if (!QuizReporter::IsWriting()) DeleteSpentSnapshot();
}

void QuizManager::Report(bool endsForGood) const {
    if (tourHasCreateReport || !Customization::Get().appQuestionSettings.autoCreateReport) return;
    endsForGood ? QuizReporter::CreateFinalReport() : QuizReporter::CreateReport();
}

/// Whether only the threshold has ended the quiz: there are open questions, with which it can still be passed.
bool QuizManager::GoesOnAfterBreak() const {
    return QuizCompleted() && answeredCount < questions.Count() && !QuizPassed() && !IsTimeUp() && !tourHasEndQuiz &&
           !quizSettings.resetonretry;
}

void QuizManager::DeleteSpentSnapshot() {
    // The quiz goes on after the next start, and then ends with its report.
    if (QuizReporter::LacksFile()) return;
    if (!std::exchange(run.snapshotIsSpent, false) || !Clock().HasEnded()) return;
    GoesOnAfterBreak() ? stateStore.SaveSnapshot() : stateStore.DeleteSnapshot();
}

bool QuizManager::EndIfCompleted(WallTime when) {
    // The time limit or a script may have ended the quiz while its last question was open.
    if (!run.session.IsRunning() || IsLookingBack()) return false;
    // The open question closes first when the time is up, and its scripts may ask for the report.
    bool endsByClock = run.timeLimitHandled && quizSettings.timelimitaction == "submit";
    if (!endsByClock && (!QuizCompleted() || tourHasEndQuiz)) return false;
    EndQuiz(when);
    return true;
}

/// Ends a quiz that the last answer had completed before the program was killed.
void QuizManager::EndAfterBreak() {
    WallTime lastAnswer;
    for (auto& question : questions) lastAnswer = std::max(lastAnswer, question->result.answerDateTime);
    // A script that was broken off can't make the report any more.
    bool byScript = std::exchange(tourHasCreateReport, false);
    EndIfCompleted(lastAnswer);
    tourHasCreateReport = byScript;
}

void QuizManager::TakeLearner(const std::string& newLearner, const std::string& newActivity,
                              std::optional<double> mark) {
    bool isNew = std::exchange(learner, newLearner) != newLearner, hadPassed = QuizPassed();
    isNew |= std::exchange(activity, newActivity) != newActivity;
    // After the lesson, its verdict stays.
    if (learner.empty()) return;
    double newMark = mark.value_or(QuizSnapshot::noMark);
    isNew |= std::exchange(run.masteryScore, newMark) != newMark;
    if (!isNew) return;
    for (auto& question : questions)
        for (Attempt& attempt : question->result.attempts) attempt.learner = learner, attempt.activity = activity;
    stateStore.SaveSnapshotIfInProgress();
    if (!run.session.HasEnded() || QuizPassed() == hadPassed) return;
    Report(true);
    run.snapshotIsSpent = true;
}

std::string QuizManager::TimeLeftInWords() const {
    float limit = quizSettings.timelimit;
    if (limit <= 0) return {};
    if (run.timeLimitHandled) return LanguageTools::GetTranslation("Quiz/TimeUp");
    return run.session.HasEnded() ? "" : run.session.TimeRemainingFormatted(limit);
}

void QuizManager::HandleTimeLimit() {
    run.timeLimitHandled = true;
    GuidedSession::Unsent unsent; // the clock of every device ends the quiz there
    Log::Info("[QuizManager] Time limit exceeded, action: {}", quizSettings.timelimitaction);
    if (quizSettings.timelimitaction != "submit") return SetQuizVariable("lumo_quiz_timelimitexceeded", "True");
    // The question closes, or its result comes, without a click.
    if (activeView) TellThatTimeIsUp();
    if (IsLookingBack()) return activeView->CancelQuestion();
    // An answer that was given stays, whatever was ticked since.
    if (activeView && activeView->IsResultVisible())
        activeView->CloseResult();
    else if (activeView && !activeQuestion->result.answered && activeView->HasInput())
        activeView->ConfirmAnswer();
    SettleAnswer();
    // A question without a chosen answer would stay open, and could be answered after the end.
    if (activeView && !activeView->IsAnswered()) activeView->CancelQuestion();
    if (run.session.IsRunning()) EndQuiz();
    QuestionHandler::MarkAnswered();
}

void QuizManager::UpdateScore() {
    ScoreSnapshot snapshot = QuizScoreEngine::CalculateScore(questions, quizSettings.scoringmode);
    questionScore = snapshot.score;
    answeredCount = snapshot.answeredCount;
    liveTotalScore = LatestScore().raw;
    SetQuizVariable("lumo_quiz_basescore", WriteNumber(questionScore.raw));
    SetQuizVariable("score", WriteNumber(LatestScore().raw));
    onScore(toldScore = LatestScore().raw);
}

void QuizManager::ResetScore() {
    SettleAnswer();
    // A question may be open now, so its start time is kept.
    for (auto& question : questions) question->result = {.timestart = question->result.timestart};
    run.masteryScore = QuizSnapshot::noMark;
    run.toldAsPassed = false;
    if (!aside) QuizReporter::ResetLastReport();
    stateStore.DeleteSnapshot();
    for (const char* name : {"lumo_quiz_deltascore", "lumo_quiz_basescore", "score"}) SetQuizVariable(name, "0");
    // A quiz that had ended begins anew, and has all its time.
    if (run.session.HasEnded() || IsLookingBack()) RestoreTimeLimit();
    if (std::exchange(run.endedSession, {})) run.session.Reset(), run.session.TryStart();
    ShowResults();
}

void QuizManager::ResetAll() {
    AbandonQuestion();
    if (SamePerson::Instance()) SamePerson::The().Withdraw();
    if (!QuizAvailable() && run.session.State() == QuizState::Idle && brokenQuestions.empty()) return;
    DeleteSpentSnapshot();
    // A user who leaves in the middle may come back.
    stateStore.SaveSnapshotIfInProgress();
    bool canGoOn = CanGoOnLater();
    stateStore.LeaveTour();
    leavingTour = true;
    if (run.session.IsRunning() && !canGoOn) EndQuiz();
    questions.Clear();
    brokenQuestions.clear();
    ResetScore();
    run = {};
    quizSettings = {};
    TakeLearner({});
    tourHasEndQuiz = tourHasCreateReport = resumed = leavingTour = false;
}

// Whose quiz it is.

bool QuizManager::HasAnswers() const {
    return std::ranges::any_of(
        questions, [](auto& question) { return question->result.answered && !question->definition.AsksForUser(); });
}

bool QuizManager::HasAnswersOfSettingsUser() {
    const std::string name = GetUserName();
    bool hasOwn = aside ? aside->snapshot.username == name && !aside->snapshot.results.Empty()
                        : stateStore.FollowsSettings() && HasAnswers();
    if (hasOwn) return true;
    stateStore.Flush();
    return SavedQuizzes::HasAnyOf(name);
}

void QuizManager::Rename(bool samePerson, const std::function<void()>& change) {
    auto rename = [&] {
        isRenaming = true;
        change();
        isRenaming = false;
    };
    if (!samePerson) return BeginForNext(rename);
    const std::string before = GetUserName();
    SettleAnswer();
    DeleteSpentSnapshot();
    rename();
    KeepUser();
    stateStore.FollowUser(before);
}

/// Called when the settings have another name. Where nobody was asked, it is another user's.
void QuizManager::FollowUserName() {
    if (isRenaming || !QuizAvailable() || !stateStore.IsForAnotherUser()) return;
    EndOpenQuestion();
    LeaveUser();
    Resume();
}

/// The same user has another name in the settings: the quiz goes on, with what is saved under that name.
void QuizManager::KeepUser() {
    if (!stateStore.IsForAnotherUser()) return;
    stateStore.FollowName(HasAnswers());
    ShowResults();
    resumed = run.session.IsRunning() && !activeQuestion; // all may be answered now
    // A lesson remembers under this name that it isn't over.
    if (run.session.State() != QuizState::Idle) Tell(OnQuizResumed);
}

/// Another user has the device now: the answers are saved for the last one, and the next one begins anew, or goes on.
void QuizManager::LeaveUser() {
    DeleteSpentSnapshot();
    stateStore.SaveSnapshotIfInProgress();
    if (run.session.IsRunning() && !CanGoOnLater()) EndQuiz();
    stateStore.LeaveTour();
    ResetScore();
    run = {};
    RestoreTimeLimit();
    Tell(onLessonOver);
}

/// The same, but nothing waits for the last user: the quiz ends with its report.
void QuizManager::LeaveForGood() {
    givingUp = leavingTour = true;
    LeaveUser();
    givingUp = leavingTour = false;
    stateStore.ForgetTour(TourState::tour.Text());
}

/// For the next person the tour is as if it had just been opened.
void QuizManager::RenewTour() {
    QuizStateStore::RestartVariables();
    QuizStateStore::ForgetNames();
    quizSettings.Initialize();
}

/// Somebody else is here now, and gets their name in the settings. What was answered so far stays saved, or is
/// reported, under the last one's.
void QuizManager::BeginForNext(const std::function<void()>& rename) {
    if (aside) {
        aside->isLeft = true; // so that quiz is left once it is back
        QuizStateStore::ForgetNames();
        return rename();
    }
    EndOpenQuestion();
    LeaveUser();
    rename();
    RenewTour();
    if (QuizAvailable()) Resume();
}

bool QuizManager::IsOtherName(const std::vector<std::string>& answer) const {
    if (!activeQuestion || !activeQuestion->definition.AsksForUser() || answer.empty() || aside) return false;
    // The name that stands there when the time is up counts: the question closes, and nobody can be asked.
    if (run.timeLimitHandled && quizSettings.timelimitaction == "submit") return false;
    return HasAnswers() && Lower(Trim(answer.front())) != Lower(Trim(activeQuestion->result.answeredtext));
}

void QuizManager::BeginFor(const std::string& name) {
    StopLookingBack();
    // What was answered without any name would come back at each start, for whoever comes next.
    bool isNobodys = stateStore.FollowsSettings() && GetUserName().empty();
    isNobodys ? LeaveForGood() : LeaveUser();
    RenewTour();
    StartQuiz();
    TakeName(name, false);
    // It is about to be given, as after a new start.
    if (activeQuestion) activeQuestion->result = {.timestart = activeQuestion->result.timestart};
}

void QuizManager::BeginForLearner() {
    // What lies under a name that the quiz has asked for waits there. The one in the settings is still the last one's.
    stateStore.FollowsSettings() ? BeginAnew({}) : BeginForNext([] {});
}

bool QuizManager::HasUnclaimedAnswers(const std::string& nameBefore) const {
    if (stateStore.FollowsSettings() && GetUserName() != nameBefore) return false;
    auto isUnclaimed = [](const Attempt& attempt) { return attempt.learner.empty(); };
    return std::ranges::any_of(questions, [&](auto& question) {
        return !question->definition.AsksForUser() && std::ranges::any_of(question->result.attempts, isUnclaimed);
    });
}

void QuizManager::TakeName(const std::string& name, bool goesOn) {
    Tell(onNamed, name, goesOn);
    const bool hasNewAnswers = HasAnswers();
    if (!stateStore.TakeName(name, goesOn)) return;
    // What was answered before the name came belongs to the quiz that had ended under it: that ends once more.
    if (hasNewAnswers && run.session.HasEnded()) run.session.GoOn();
    ShowResults();
    Tell(OnQuizResumed);
}

// Another user's quiz.

void QuizManager::PutAside() {
    if (aside) return;
    EndOpenQuestion();
    DeleteSpentSnapshot();
    stateStore.SaveSnapshotIfInProgress();
    aside = {TourState::tour, stateStore.BuildSnapshot(), run,
             NodeState::extrasLoaded && NodeState::nodeToLoad.empty()};
    stateStore.LeaveTour();
    ForgetWatched();
}

void QuizManager::ForgetWatched() {
    if (!aside) return;
    EndOpenQuestion();
    for (auto& question : questions) question->result = {};
    run = {};
    if (aside->tour == TourState::tour) stateStore.Restore({.customVariables = aside->snapshot.customVariables});
    stateStore.LeaveTour();
    ShowResults();
}

void QuizManager::TakeBack() {
    if (!aside) return;
    ForgetWatched();
    Aside own = *std::exchange(aside, {});
    // The place of this user may no longer open.
    if (!(own.tour == TourState::tour)) {
        if (own.isLeft) Tell(onLessonOver);
        return QuizAvailable() ? Resume() : void();
    }
    if (own.placeStood) QuizStateStore::RemoveVariablesBut(own.snapshot.customVariables);
    if (QuizAvailable()) stateStore.EnterTour(own.snapshot.username);
    stateStore.Restore(std::move(own.snapshot));
    if (!QuizAvailable()) stateStore.LeaveTour(); // the next tour must not get these variables
    run = std::move(own.run);
    ShowResults();
    own.isLeft ? BeginForNext([] {}) : KeepUser();
}

void QuizManager::TakePart(std::string_view json) {
    if (aside || GuidedSession::Get().Status().locked) stateStore.TakePart(json);
}

// The open question.

void QuizManager::BeginQuestion(QuestionStore::Entry question, IQuestionView& view) {
    StartOrGoOn();
    // What the guide opens once more is answered together again.
    if (GuidedSession::Unsent::Now() == GuidedSession::Reach::Repeated) leftView = nullptr;
    question->result.timestart = float(Time::Real());
    activeQuestion = question;
    activeView = view;
    if (AsksForAreas()) locate.Begin(view.GetObject());
    TellQuestionMode();
}

void QuizManager::CheckAndScoreAnswer(std::vector<std::string> userAnswer, std::function<void(AnswerResult)> show) {
    if (std::exchange(run.endedSession, {})) stateStore.ReturnToName(), Tell(OnQuizStarted);
    const QuestionDefinition& asked = activeQuestion->definition;
    Result& result = activeQuestion->result;
    bool isCorrection = result.answered;
    AnswerResult judged = QuizScoreEngine::CheckAnswer(asked, result, userAnswer, quizSettings.scoreretention);
    // Another name is no further try: `maxattempts` would close its question, also to the next user.
    if (asked.AsksForUser()) result.attempts.clear();
    QuizOutcome::RecordAttempt(result, std::move(userAnswer), judged);
    result.attempts.back().learner = learner;
    result.attempts.back().activity = activity;
    result.byLeader = GuidedSession::Unsent::Now() == GuidedSession::Reach::Repeated;
    // While nothing but the name was answered, another one counts as after a new start.
    if (asked.AsksForUser()) TakeName(result.answeredtext, isCorrection && HasAnswers());
    unsettled = UnsettledAnswer{activeQuestion, judged, std::move(show)};
    stateStore.SaveSnapshotIfInProgress();
    if (stateStore.IsSaved()) SettleAnswer();
}

void QuizManager::SettleAnswer() {
    if (!unsettled) return;
    UnsettledAnswer answer = *std::exchange(unsettled, {});
    GuidedSession::Unsent unsent(answer.reach);
    stateStore.Flush();
    UpdateScore();
    Tell(OnAttemptRecorded, *answer.question);
    if (activeQuestion == answer.question) answer.show(answer.judged);
}

void QuizManager::LeaveQuestion() {
    if (activeQuestion && activeQuestion->definition.AsksForUser() && SamePerson::Instance())
        SamePerson::The().Withdraw();
    bool hasAnswered = activeQuestion && activeQuestion->result.answered && !activeQuestion->result.byLeader;
    leftView = hasAnswered && GuideHoldsControls() ? activeView : nullptr;
    leftQuestion = std::exchange(activeQuestion, nullptr);
    activeView = nullptr;
    StopLookingBack();
    locate.End();
    TellQuestionMode();
}

void QuizManager::OnQuestionClosed(const QuestionRuntime& question) {
    // The question's scripts may have opened another tour.
    if (questions.IndexOf(question) < 0) return;
    if (question.result.answered) {
        Tell(OnQuestionAnswered, question);
        stateStore.SaveSnapshotIfInProgress();
    }
    EndIfCompleted();
}

/// The guide's "Go on" presses nothing where somebody tries again.
void QuizManager::GoOnWithGuide() {
    if (IsTryingAgain() && !activeView->IsAnswered() && GuideHoldsControls()) activeView->CancelQuestion();
    leftView = nullptr;
}

/// Called when the question's node is removed, and its view with it: none of its scripts run any more.
void QuizManager::AbandonQuestion() {
    QuestionStore::Entry question = activeQuestion;
    if (!question) return;
    LeaveQuestion();
    SettleAnswer();
    OnQuestionClosed(*question);
}

void QuizManager::TellQuestionMode() {
    QuestionMode mode = ActiveQuestionMode();
    // While areas are the answers, they may have to hide their names.
    for (HotspotVR* hotspot : NodeObjects::All<HotspotVR>()) hotspot->UpdateTitle();
    if (auto* pointers = ControllerHandler::Instance()) pointers->SetControllerAvailability(IsQuestionOpen());
    OnActiveQuestionModeChanged(mode);
    SetQuizVariable("lumo_quiz_active_question_id", activeQuestion ? activeQuestion->definition.hotspotid : "");
    SetQuizVariable("lumo_quiz_question_active", activeQuestion ? "true" : "false");
}

void QuizManager::Choose(const std::vector<std::string>& answer) {
    if (activeView) activeView->Choose(answer);
    for (auto& id : locate.SelectedIds()) locate.DeselectPoly(id);
    auto areas = World::Get().All<PolygonHandler>();
    for (auto& id : answer) {
        auto isMeant = [&](auto* area) { return ComparableKey(area->polygonId) == ComparableKey(id); };
        auto area = std::ranges::find_if(areas, isMeant);
        if (area != areas.end()) ChooseArea((*area)->GetObject());
    }
}

bool QuizManager::KeepsNameBack(const QuestionDefinition& asked) {
    return asked.AsksForUser() && GuidedSession::Get().Status().locking;
}

void QuizManager::Imitate(const std::function<void()>& action) {
    activeView && !aside ? activeView->Imitate(action) : action();
}

void QuizManager::TellAnswer(std::string_view state) const {
    if (KeepsNameBack(activeQuestion->definition)) return;
    // When the time is up, each device takes what stands there.
    if (quizSettings.timelimitaction == "submit" && run.session.IsTimeLimitExceeded(quizSettings.timelimit)) return;
    GuidedSession::Get().SendOutcome("Answer", GetObject(), Type().name, "TakeAnswer", state);
}

// For other parts of the program.

QuestionMode QuizManager::ActiveQuestionMode() const {
    return activeQuestion ? activeQuestion->definition.questionMode : QuestionMode::None;
}

bool QuizManager::AsksForAreas() const {
    return activeQuestion && activeQuestion->definition.Type().input == AnswerInput::Areas;
}

bool QuizManager::IsQuestionElement(const Object& element) const {
    if (!activeView) return false;
    const Object& view = activeView->GetObject();
    if (&element == &view || element.IsBelow(view) || element.GetAbove<WebKeyboardManager>()) return true;
    return AsksForAreas() && LocateSelection::PolygonOf(element);
}

bool QuizManager::MayTryAgain(const Object& element) const {
    // What another guide opens may open for all.
    if (activeView || !leftView || GuidedSession::Get().Status().guide) return false;
    const Object& view = leftView->GetObject();
    if (&element != &view && !element.IsBelow(view)) return false;
    bool isWrong = !leftQuestion->result.answercorrect && !leftQuestion->definition.IsSurvey();
    // To open a question of a quiz that has ended may delete all answers.
    bool beginsAnew = quizSettings.resetonretry && Clock().HasEnded();
    return isWrong && !beginsAnew && CanBeAnswered(*leftQuestion);
}

bool QuizManager::HidesPolyTitles() const { return AsksForAreas() && activeQuestion->definition.hidepolytitles; }

bool QuizManager::OpenQuestion(Object& hotspot) { return hotspot.GetOrAdd<QuestionHandler>().Open(); }

bool QuizManager::CloseQuestion() {
    SettleAnswer();
    if (!activeView) return false;
    bool reads = activeView->IsResultVisible();
    GuidedSession::Get().SendClick("Escape", GetObject(), Type().name, reads ? "CloseResult" : "CancelQuestion");
    GuidedSession::Unsent unsent;
    reads ? activeView->CloseResult() : activeView->Dismiss();
    return true;
}

void QuizManager::EndOpenQuestion() {
    SettleAnswer();
    GuidedSession::Unsent ownMatter;
    if (activeView) activeView->IsResultVisible() ? activeView->CloseResult() : activeView->CancelQuestion();
}

void QuizManager::GiveUp(const std::function<void()>& leave, const std::vector<std::string>& earlierTours) {
    givingUp = true;
    leave();
    givingUp = false;
    if (aside) return; // another user has started again
    // When a quiz is still available, it was not allowed to start anew, so its snapshot stays.
    if (QuizAvailable()) return;
    stateStore.ForgetTour(TourState::tour.Text());
    for (auto& tour : earlierTours) stateStore.ForgetTour(tour);
}

void QuizManager::BeginAnew(const std::vector<std::string>& earlierTours) {
    if (aside) return;
    EndOpenQuestion();
    LeaveForGood();
    for (auto& tour : earlierTours) stateStore.ForgetTour(tour);
    RenewTour();
    if (QuizAvailable()) Resume();
}

bool QuizManager::HasAnswersToLose() const {
    // The device of a guide does not know what those who are locked have answered.
    bool maySomebodyHave = HasAnswers() || GuidedSession::Get().Status().locking;
    return QuizAvailable() && !Clock().HasEnded() && maySomebodyHave;
}

void QuizManager::SelectPoly(Object& polygon) {
    if (activeView && !activeView->IsReadOnly()) ChooseArea(polygon);
}

void QuizManager::ChooseArea(Object& polygon) {
    if (!AsksForAreas() || unsettled || !activeView || activeView->IsResultVisible()) return;
    // In review, each of the areas that would be right shows.
    locate.SelectPoly(polygon, activeQuestion->definition.answerMode == AnswerMode::More || activeView->IsReadOnly());
}

void QuizManager::ShowKeyboard(Object& inputField, std::string_view type) {
    auto* field = inputField.Get<VRInputField>();
    if (auto* bridge = SkinQuizBridge::Active(); bridge && field) bridge->ShowKeyboard(*field, type);
}

} // namespace lumora
