#include "app/WalkQuestions.h"

#include "app/WalkMarks.h"
#include "learning/quiz/QuizManager.h"
#include "learning/quiz/dialog/AnswerWidgets.h"
#include "state/tour/NodeObjects.h"

#include <nlohmann/json.hpp>

namespace lumora {

WalkAnswers ReadWalkAnswers(const Path& file) {
    std::string error;
    auto text = ReadFile(file, &error);
    if (!text) throw std::runtime_error("--answers: " + error);
    try {
        return ParseJson(*text).value_or(nullptr).get<WalkAnswers>();
    } catch (const Json::exception&) {
        throw std::runtime_error(R"(--answers takes a file such as {"node1|Point01": ["a", "b"]})");
    }
}

Routine AnswerQuestions(WalkAnswers answers, std::function<Routine(std::string)> onResult) {
    QuizManager& quiz = *QuizManager::Instance();
    for (Ref<HotspotVR> mark : MarksThatShowMore()) {
        auto question = mark ? quiz.questions.GetById(mark->nodeId + "|" + mark->hotspotId) : nullptr;
        if (!question || question->result.answered || !answers.contains(question->questionid())) continue;
        mark->MyClick();
        co_await NextFrame();
        auto* widgets = mark && quiz.ActiveView() ? mark->GetObject().GetBelow<AnswerWidgets>() : nullptr;
        if (!widgets) continue;

        const std::vector<std::string>& answer = answers[question->questionid()];
        widgets->RestoreAnswer(answer);
        for (HotspotVR* area : NodeObjects::All<HotspotVR>())
            if (std::ranges::count(answer, area->hotspotId) > 0) quiz.SelectPoly(area->GetObject());
        quiz.ActiveView()->ConfirmAnswer();
        co_await Until([&quiz] { return !quiz.IsSavingAnswer(); });
        if (quiz.ActiveView() && quiz.ActiveView()->IsResultVisible())
            co_await onResult(question->definition.hotspotid);
        quiz.CloseQuestion();
    }
}

void ListenToQuiz(const Referable& owner, std::function<void(const Json&)> write) {
    QuizManager::OnQuizResumed.Add(owner, [write] {
        Json answers = Json::object();
        for (auto& question : QuizManager::Instance()->questions)
            if (question->result.answered) answers[question->questionid()] = question->result.userAnswer;
        write({{"event", "resumed"}, {"answers", answers}, {"score", QuizManager::Instance()->latestScore.raw}});
    });
    QuizManager::OnAttemptRecorded.Add(owner, [write](const QuestionRuntime& question) {
        write({{"event", "answered"},
               {"question", question.questionid()},
               {"correct", question.result.attempts.back().correct},
               {"score", QuizManager::Instance()->latestScore.raw}});
    });
    QuizManager::OnQuizEnded.Add(owner, [write] {
        const QuizManager& quiz = *QuizManager::Instance();
        write({{"event", "ended"}, {"score", quiz.latestScore.raw}, {"passed", quiz.QuizPassed()}});
    });
}

} // namespace lumora
