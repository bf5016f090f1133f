#include "learning/quiz/QuizScripting.h"

#include "engine/base/Log.h"
#include "engine/base/Texts.h"
#include "hotspots/HotspotVR.h"
#include "learning/quiz/QuizManager.h"
#include "learning/quiz/skin/SkinQuizBridge.h"
#include "scripts/ElementControl.h"
#include "scripts/LUMOCommands.h"
#include "skin/elements/SkinElement.h"
#include "state/skin/SkinVariables.h"

namespace lumora {

namespace {

// Variables.

std::string VariableText(std::string text) { return text; }
std::string VariableText(bool on) { return on ? "True" : "False"; }
std::string VariableText(int number) { return std::to_string(number); }
std::string VariableText(float number) { return WriteNumber(number); }

int CountQuestions(const QuizManager& quiz, bool (*counts)(const QuestionRuntime&)) {
    return int(std::ranges::count_if(quiz.questions, [counts](auto& question) { return counts(*question); }));
}

/// Calls `add` with the name of every variable and a function that gives its value.
void ListQuizVariables(auto add) {
    using Q = const QuizManager&;
    using Asked = const QuestionRuntime&;
    add("available", [](Q quiz) { return quiz.QuizAvailable(); });
    add("completed", [](Q quiz) { return quiz.QuizCompleted(); });
    add("passed", [](Q quiz) { return quiz.QuizPassed(); });
    add("score", [](Q quiz) { return quiz.GetScore(); });
    add("scoremax", [](Q quiz) { return quiz.GetMaxScore(); });
    add("scorepercent", [](Q quiz) { return WriteFixed(quiz.LatestScore().scaled * 100, 0); });

    auto count = [&add](const char* name, bool (*counts)(Asked)) {
        add(name, [counts](Q quiz) { return CountQuestions(quiz, counts); });
    };
    add("count", [](Q quiz) { return quiz.questions.Count(); });
    count("answered", [](Asked one) { return one.result.answered && !one.definition.hidefromreport; });
    count("unanswered", [](Asked one) { return !one.result.answered && !one.definition.hidefromreport; });
    count("correct", [](Asked one) { return one.result.answercorrect; });
    count("incorrect",
          [](Asked one) { return one.result.answered && !one.result.answercorrect && !one.definition.IsSurvey(); });
    count("incomplete", [](Asked one) { return one.result.answerincomplete; });

    add("started", [](Q quiz) { return quiz.run.session.State() != QuizState::Idle; });
    add("start", [](Q quiz) { return quiz.run.session.DateTimeStarted(); });
    add("startdate", [](Q quiz) { return quiz.run.session.DateStarted(); });
    add("starttime", [](Q quiz) { return quiz.run.session.TimeStarted(); });
    add("ended", [](Q quiz) { return quiz.run.session.HasEnded(); });
    add("end", [](Q quiz) { return quiz.run.session.DateTimeEnded(); });
    add("enddate", [](Q quiz) { return quiz.run.session.DateEnded(); });
    add("endtime", [](Q quiz) { return quiz.run.session.TimeEnded(); });
    add("timeelapsed", [](Q quiz) { return quiz.run.session.TimeElapsed(); });
    add("timeelapsed_seconds", [](Q quiz) { return WriteFixed(std::floor(quiz.run.session.Elapsed()), 0); });
    add("timeremaining", [](Q quiz) { return quiz.run.session.TimeRemainingFormatted(quiz.quizSettings.timelimit); });
    add("timelimitexceeded", [](Q quiz) { return quiz.run.session.IsTimeLimitExceeded(quiz.quizSettings.timelimit); });

    add("timelimit", [](Q quiz) { return quiz.quizSettings.timelimit; });
    add("maxattempts", [](Q quiz) { return quiz.quizSettings.maxattempts; });
    add("completionthreshold", [](Q quiz) { return quiz.quizSettings.completionthreshold; });
    add("lessonmode", [](Q quiz) { return quiz.quizSettings.lessonmode; });
    add("credit", [](Q quiz) { return quiz.quizSettings.credit; });
}

// Commands.

/// `command` gets the caller and the first parameter. If it gives an answer, the script goes on when that has been
/// judged.
void AddQuizCommand(const char* name, std::function<void(QuizManager&, ElementControl*, const std::string&)> command) {
    using Parameters = LUMOCommands::Parameters;
    auto run = [command](ElementControl* caller, const Parameters& parameters) -> Wait {
        Ref<QuizManager> quiz = QuizManager::Instance();
        if (quiz) command(*quiz, caller, parameters.empty() ? "" : LUMOCommands::CleanParam(parameters[0]));
        return Until([quiz] { return !quiz || !quiz->IsSavingAnswer(); });
    };
    LUMOCommands::Add(name, {.opened = 1}, std::move(run));
}

void AddViewCommand(const char* name, void (IQuestionView::*order)()) {
    AddQuizCommand(name, [order](QuizManager& quiz, ElementControl*, auto&) {
        if (IQuestionView* view = quiz.ActiveView()) (view->*order)();
    });
}

void AddBridgeCommand(const char* name, void (SkinQuizBridge::*order)(const std::string&)) {
    AddQuizCommand(name, [order](QuizManager&, ElementControl*, const std::string& parameter) {
        if (SkinQuizBridge* bridge = SkinQuizBridge::Active()) (bridge->*order)(parameter);
    });
}

void ShowQuestionOfCaller(QuizManager& quiz, ElementControl* caller, const std::string&) {
    if (auto* element = caller ? caller->Get<SkinElement>() : nullptr) return SkinQuizBridge::ShowQuestion(*element);
    auto* hotspot = caller ? caller->GetObject().GetAbove<HotspotVR>(true) : nullptr;
    if (!hotspot || !quiz.OpenQuestion(hotspot->GetObject()))
        Log::Warning("[LUMOCommands quiz.showQuestion] The caller has no question");
}

Wait ShowResultAndWait(ElementControl*, const LUMOCommands::Parameters& parameters) {
    Ref<IQuestionView> view = QuizManager::Instance() ? QuizManager::The().ActiveView() : nullptr;
    if (view)
        view->ShowResult(parameters.empty() ? "" : LUMOCommands::CleanParam(parameters[0]));
    else
        Log::Warning("[LUMOCommands] ShowResult() with no open question - skipped");
    return Until([view] { return !view || !view->IsResultVisible(); });
}

} // namespace

void QuizScripting::Awake() {
    ListQuizVariables([](const char* name, auto value) {
        SkinVariables::SetLive(fmt::format("lumo_quiz_{}", name), [value] {
            return QuizManager::Instance() ? VariableText(value(QuizManager::The())) : std::string();
        });
    });
    AddQuizCommand("quiz.start", [](QuizManager& quiz, auto*, auto&) { quiz.StartQuiz(); });
    AddQuizCommand("quiz.end", [](QuizManager& quiz, auto*, auto&) { quiz.EndQuiz(); });
    AddQuizCommand("quiz.reset", [](QuizManager& quiz, auto*, auto&) { quiz.ResetScore(); });
    AddQuizCommand("quiz.showQuestion", ShowQuestionOfCaller);
    AddViewCommand("quiz.confirmAnswer", &IQuestionView::ConfirmAnswer);
    AddViewCommand("quiz.cancelQuestion", &IQuestionView::Dismiss);
    AddViewCommand("quiz.closeResult", &IQuestionView::CloseResult);
    AddBridgeCommand("quiz.selectAnswer", &SkinQuizBridge::SelectAnswer);
    AddBridgeCommand("quiz.deselectAnswer", &SkinQuizBridge::DeselectAnswer);
    AddBridgeCommand("quiz.showKeyboard", &SkinQuizBridge::ShowOwnKeyboard);
    LUMOCommands::Add("showresult", ShowResultAndWait);
}

void QuizScripting::OnDestroy() {
    ListQuizVariables([](const char* name, auto) { SkinVariables::SetLive(fmt::format("lumo_quiz_{}", name), {}); });
}

} // namespace lumora
