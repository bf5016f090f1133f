/*
 * Checks the rules by which QuizOutcome decides what follows an answer: scripts, recorded
 * attempts, result texts, and how a question ends and opens again. RunTest needs a QuizManager and
 * then runs six groups in turn on small data built in code. The groups share the edition's
 * question settings and the quiz settings, which PlainRules puts back at the end. A legacy flag
 * that a group switches on stays on for the groups after it, so the order matters.
 */
#include "editions/workshop/QuizOutcomeTest.h"

#include "engine/base/Clock.h"
#include "engine/base/Log.h"
#include "foundation/edition/Customization.h"
#include "learning/quiz/QuizManager.h"
#include "learning/quiz/QuizOutcome.h"

namespace lumora {

namespace {

// `wrong` has neither flag set; it is the default result.
constexpr AnswerResult correct{.correct = true}, incomplete{.incomplete = true}, wrong;

AppQuestionSettings& EditionOfQuiz() { return Customization::Get().appQuestionSettings; }

/// Switches the older quiz rules off, and restores them at the end.
struct PlainRules {
    PlainRules() {
        // This local name is a reference to the live settings and hides the member of the same
        // name, which already holds the copy made before this body runs.
        auto& edition = EditionOfQuiz();
        edition.legacyQuizActionOrder = edition.legacyQuizCancelFiresAfter = edition.legacyQuizReopenReadOnly = false;
    }
    PlainRules(const PlainRules&) = delete;
    ~PlainRules() {
        // Here `edition` is the member, so the settings saved at the start overwrite whatever the
        // tests left.
        EditionOfQuiz() = edition;
        QuizManager::The().quizSettings = quiz;
    }
    const AppQuestionSettings edition = EditionOfQuiz();
    const QuizSettings quiz = QuizManager::The().quizSettings;
};

} // namespace

Routine QuizOutcomeTest::RunTest() {
    Log::Info("[QuizOutcomeTest] Starting...");
    // PlainRules and TestOpenModes reach for the manager, so the test reports one failure and
    // stops here if there is none.
    if (!QuizManager::Instance()) {
        Assert("AppQuestionSettings or QuizManager not available", false);
        co_return;
    }
    {
        // The block ends the rules' life before the summary, and the settings are restored even if
        // a group throws.
        PlainRules rules;
        TestFinalActions();
        TestAttempts();
        TestResultTexts();
        TestDispatch();
        TestEndActions();
        TestOpenModes();
    }
    Log::Info("[QuizOutcomeTest] Passed: {} Failed: {}{}", Found().passed, Found().failed,
              Found().failed ? "" : " — ALL PASSED");
}

// The outcome's script comes first, then those of the chosen answers. For 1 and 2 that is the
// script of "true" and then Show('y') from answer 2, since answer 1 has none.
void QuizOutcomeTest::TestFinalActions() {
    QuestionRuntime question = BuildQuestion();
    question.result.userAnswer = {"1", "2"};
    Assert("Final actions: outcome + per-answer",
           QuizOutcome::BuildFinalActions(question, correct) == "Play('a');ShowResult();Show('y');");
    // The question's script for "incomplete" is empty, so that of "false" takes its place; the
    // chosen answers still add theirs.
    Assert("Final actions: incomplete falls back to false",
           QuizOutcome::BuildFinalActions(question, incomplete) == "Hide('x');Show('y');");
    // Answer 3 has no script, so only that of "false" is left.
    question.result.userAnswer = {"3"};
    Assert("Final actions: false without per-answer", QuizOutcome::BuildFinalActions(question, wrong) == "Hide('x');");
}

void QuizOutcomeTest::TestAttempts() {
    Result result;
    std::vector<std::string> answer{"1", "2"};
    result.pointsearned = 10;
    // The start is put two seconds back, so a duration can be checked without waiting. The limit
    // of 1.5 leaves room for rounding in the float.
    result.timestart = float(Time::Real() - 2);
    QuizOutcome::RecordAttempt(result, answer, correct);
    const Attempt first = result.attempts.back();
    Assert("RecordAttempt: first attempt number", first.attemptNumber == 1 && result.attempts.size() == 1);
    Assert("RecordAttempt: correct + points", first.correct && !first.incomplete && first.pointsEarned == 10);
    Assert("RecordAttempt: duration recorded", first.durationSeconds > 1.5 && result.timeelapsed > 1.5);
    // A default WallTime stands for a time that was not set.
    Assert("RecordAttempt: wall clock set",
           result.answerDateTime != WallTime() && first.wallClockTime == result.answerDateTime);
    float before = result.timeelapsedabsolute;
    // Changes the result after the attempt was recorded. The attempt must still hold 1 and 2,
    // which shows that it does not share the list.
    result.userAnswer.emplace_back("3");
    Assert("RecordAttempt: userAnswer is a copy", result.attempts.back().userAnswer == answer);

    // A new start one second back gives the second attempt a time of its own, which must be added
    // to the absolute time noted in `before`.
    result.timestart = float(Time::Real() - 1);
    QuizOutcome::RecordAttempt(result, answer, incomplete);
    const Attempt& second = result.attempts.back();
    Assert("RecordAttempt: second attempt number", second.attemptNumber == 2 && result.attempts.size() == 2);
    Assert("RecordAttempt: incomplete flag", !second.correct && second.incomplete);
    Assert("RecordAttempt: absolute time accumulates", result.timeelapsedabsolute > before);
}

// Checks the parts of the text and some of their places: the outcome's reply opens it and the
// points close it. Only answer 1 has a reply of its own, so "Answer one" must appear for the
// answers 1 and 2.
void QuizOutcomeTest::TestResultTexts() {
    QuestionRuntime question = BuildQuestion();
    question.result.userAnswer = {"1", "2"};
    question.result.pointsearned = 10;
    std::string text = QuizOutcome::BuildResultText(question, correct);
    Assert("ResultText: correct reply first", text.starts_with("Correct!"));
    Assert("ResultText: per-answer reply appended", text.find("Answer one") != text.npos);
    Assert("ResultText: showscore appended", text.find("Score: ") != text.npos);
    Assert("ResultText: %points% resolved", text.find("Points: 10") != text.npos);
    Assert("ResultText: incomplete reply", QuizOutcome::BuildResultText(question, incomplete).starts_with("Almost"));
    // `pointsearned` is still 10 here, so the 0 must come from the wrong result and not from the
    // stored points.
    text = QuizOutcome::BuildResultText(question, wrong);
    Assert("ResultText: wrong reply", text.starts_with("Wrong"));
    Assert("ResultText: %points% is 0 when wrong", text.ends_with("Points: 0"));
}

// ShowResult in the script decides before the order of actions does: it defers the end under both
// the plain and the legacy rule. An empty script ends silently.
void QuizOutcomeTest::TestDispatch() {
    using enum QuizOutcome::Dispatch;
    Assert("Dispatch: no actions ends silently", QuizOutcome::ChooseDispatch("") == EndSilently);
    Assert("Dispatch: default is end then actions", QuizOutcome::ChooseDispatch("Hide('x');") == EndThenActions);
    Assert("Dispatch: ShowResult defers the end",
           QuizOutcome::ChooseDispatch("Play('a');ShowResult();") == ShowResultDeferred);
    Assert("Dispatch: ShowResult in any letter case",
           QuizOutcome::ChooseDispatch("Play('a');showresult();") == ShowResultDeferred);
    // Has to follow the checks of the plain order, because nothing switches it off again before
    // PlainRules ends.
    EditionOfQuiz().legacyQuizActionOrder = true;
    Assert("Dispatch: legacy order is actions then end", QuizOutcome::ChooseDispatch("Hide('x');") == ActionsThenEnd);
    Assert("Dispatch: legacy order keeps ShowResult deferral",
           QuizOutcome::ChooseDispatch("ShowResult();") == ShowResultDeferred);
}

// Cancelling gives the "cancel" script and closing the "after" script. The letters A and C only
// mark which script was chosen and in what order.
void QuizOutcomeTest::TestEndActions() {
    using Scripts = std::vector<std::string>;
    auto question = BuildEndActionsQuestion("A();", "C();"), withoutAfter = BuildEndActionsQuestion("", "C();");
    auto scripts = [](const QuestionRuntime& asked, bool isCancelled) {
        return QuizOutcome::EndActions(asked.definition, isCancelled);
    };
    Assert("EndActions: cancel fires cancel only", scripts(question, true) == Scripts{"C();"});
    Assert("EndActions: close fires after", scripts(question, false) == Scripts{"A();"});
    // An empty script must be left out of the list, not returned as an empty entry.
    Assert("EndActions: empty after is skipped", scripts(withoutAfter, false).empty());
    // With this flag, cancelling gives both scripts, "after" first.
    EditionOfQuiz().legacyQuizCancelFiresAfter = true;
    Assert("EndActions: legacy cancel fires after then cancel", scripts(question, true) == Scripts{"A();", "C();"});
}

// One question goes through the cases step by step, and each check builds on the changes before
// it: unanswered, answered, the legacy flag on, and at last retry allowed.
void QuizOutcomeTest::TestOpenModes() {
    using enum QuizOutcome::OpenMode;
    QuestionRuntime question = BuildQuestion();
    QuizSettings& quiz = QuizManager::The().quizSettings;
    // Both values are fixed here so that the running quiz's own settings do not decide the
    // outcome.
    quiz.allowretry = false;
    quiz.maxattempts = 0;
    Assert("OpenMode: unanswered opens normally", QuizOutcome::ResolveOpenMode(question) == Normal);
    question.result.answered = true;
    Assert("OpenMode: no retry refuses", QuizOutcome::ResolveOpenMode(question) == Refuse);
    // Retry is still forbidden, so the flag turns the refusal into opening read-only.
    EditionOfQuiz().legacyQuizReopenReadOnly = true;
    Assert("OpenMode: legacy reopens read-only", QuizOutcome::ResolveOpenMode(question) == ReadOnly);
    // The legacy flag is still on, which shows that a permitted retry goes before it.
    quiz.allowretry = true;
    Assert("OpenMode: retry allowed opens normally", QuizOutcome::ResolveOpenMode(question) == Normal);
}

// The gaps are part of the data: answers 1 and 3 have no action, 2 and 3 have no reply, and the
// action for "incomplete" is empty. The groups compare with literal texts, so a change here must
// be followed there.
QuestionRuntime QuizOutcomeTest::BuildQuestion() {
    Question question;
    question.questionid = "testnode|q1";
    question.questionMode = QuestionMode::MultipleChoice;
    question.points = 10;
    question.showscore = "Score: %score\nPoints: %points%";
    question.SetAnswer("1,2");
    question.answers = {{"1", "One"}, {"2", "Two"}, {"3", "Three"}};
    question.replies = {{"true", "Correct!"}, {"false", "Wrong"}, {"incomplete", "Almost"}, {"1", "Answer one"}};
    question.actions = {
        {"true", "Play('a');ShowResult();"}, {"false", "Hide('x');"}, {"incomplete", ""}, {"2", "Show('y');"}};
    return question.ToRuntime();
}

// Sets only the two scripts that EndActions is asked about; either may be empty.
QuestionRuntime QuizOutcomeTest::BuildEndActionsQuestion(std::string afterAction, std::string cancelAction) {
    Question question;
    question.questionid = "testnode|q2";
    question.actions = {{"after", std::move(afterAction)}, {"cancel", std::move(cancelAction)}};
    return question.ToRuntime();
}

} // namespace lumora
