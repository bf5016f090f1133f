/*
 * Reads prepared answers from a JSON file, gives them to the quiz of the present node, and reports
 * quiz events. AnswerQuestions takes a question through opening, choosing, confirming and saving
 * before it turns to the next, and leaves a frame between steps for the interface to follow.
 * ListenToQuiz works beside it and turns quiz events into Json for the given writer.
 */
#include "app/WalkQuestions.h"

#include "app/WalkMarks.h"
#include "engine/scene/World.h"
#include "learning/quiz/QuizManager.h"
#include "learning/quiz/SamePerson.h"
#include "learning/quiz/skin/SkinQuizBridge.h"
#include "state/tour/NodeState.h"

#include <nlohmann/json.hpp>

namespace lumora {

WalkAnswers ReadWalkAnswers(const Path& file) {
    Failure error;
    auto text = ReadFile(file, &error);
    if (!text) throw std::runtime_error("--answers: " + error.ForLog());
    try {
        // Text that is no JSON becomes null, which get() refuses with a Json::exception, so it
        // ends in the same message as JSON of a wrong shape.
        return ParseJson(*text).value_or(nullptr).get<WalkAnswers>();
    } catch (const Json::exception&) {
        throw std::runtime_error(R"(--answers takes a file such as {"node1|Point01": ["a", "b"]})");
    }
}

Routine AnswerQuestions(WalkAnswers answers, std::function<Routine(std::string)> onResult,
                        std::function<void(std::string)> onProblem) {
    QuizManager& quiz = QuizManager::The();
    auto marks = MarksThatShowMore();
    auto markOf = [&marks](const std::string& id) {
        auto mark = std::ranges::find_if(
            marks, [&id](auto& mark) { return mark && mark->nodeId + "|" + mark->hotspotId == id; });
        return mark == marks.end() ? nullptr : mark->Get();
    };
    // A copy, so that the loop keeps its own list while the quiz goes on during the waits.
    std::vector<QuestionStore::Entry> asked(quiz.questions.begin(), quiz.questions.end());
    for (auto& question : asked) {
        const std::string& id = question->questionid();
        if (question->definition.nodeid != NodeState::currentNodeId || question->result.answered ||
            !answers.contains(id))
            continue;
        // A skin may show its questions itself.
        HotspotVR* mark = markOf(id);
        mark ? mark->MyClick() : void(SkinQuizBridge::ShowQuestion(id));
        co_await NextFrame();
        const std::vector<std::string>& answer = answers[id];
        quiz.Choose(answer);
        co_await NextFrame(); // a skin makes its rows anew
        if (quiz.ActiveView()) quiz.ActiveView()->ConfirmAnswer();
        if (SamePerson::Instance()) SamePerson::The().Answer(true); // all answers are this walk's
        // This wait has no timeout. The test of result.answered below must come after it, for the
        // answer may still be on its way until then.
        co_await Until([&quiz] { return !quiz.IsSavingAnswer(); });
        if (!question->result.answered)
            onProblem(fmt::format("--answers: \"{}\" could not be answered with \"{}\"", id, Join(answer, ", ")));
        if (quiz.ActiveView() && quiz.ActiveView()->IsResultVisible())
            co_await onResult(question->definition.hotspotid);
        quiz.CloseQuestion();
    }
}

void ListenToQuiz(const Referable& owner, std::function<void(const Json&)> write) {
    QuizManager::OnQuizResumed.Add(owner, [write] {
        // Starts as an empty object, so that a quiz without answered questions writes {} and not
        // null.
        Json answers = Json::object();
        for (auto& question : QuizManager::The().questions)
            if (question->result.answered) answers[question->questionid()] = question->result.userAnswer;
        write({{"event", "resumed"}, {"answers", answers}, {"score", QuizManager::The().LatestScore().raw}});
    });
    // Expects the new attempt to be the last in the list when the event comes; back() on an empty
    // list would be undefined.
    QuizManager::OnAttemptRecorded.Add(owner, [write](const QuestionRuntime& question) {
        write({{"event", "answered"},
               {"question", question.questionid()},
               {"correct", question.result.attempts.back().correct},
               {"score", QuizManager::The().LatestScore().raw}});
    });
    QuizManager::OnQuizEnded.Add(owner, [write] {
        const QuizManager& quiz = QuizManager::The();
        write({{"event", "ended"}, {"score", quiz.LatestScore().raw}, {"passed", quiz.QuizPassed()}});
    });
}

} // namespace lumora
