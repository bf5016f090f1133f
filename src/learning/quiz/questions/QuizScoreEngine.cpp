#include "learning/quiz/questions/QuizScoreEngine.h"

#include <algorithm>

namespace lumora {

AnswerResult QuizScoreEngine::CheckAnswer(const QuestionDefinition& question, Result& result,
                                          const std::vector<std::string>& userAnswer, std::string_view scoreRetention) {
    AnswerChecker check = question.Type().check;
    AnswerResult judged = check && !userAnswer.empty() ? check(question, userAnswer) : AnswerResult();
    bool isFirst = !std::exchange(result.answered, true);
    bool counts = isFirst || scoreRetention != "first";
    bool keepsBetter = scoreRetention == "best" && result.answercorrect;

    if (judged.correct) {
        if (counts && (isFirst || question.allowretry)) {
            result.answercorrect = true;
            result.answerincomplete = false;
            result.pointsearned = question.points;
        }
        return judged;
    }
    if (result.pointsearned == 0 && (judged.incomplete || !keepsBetter)) result.attemptsuntilcorrect++;
    if (!counts || keepsBetter) return judged;
    if (judged.incomplete) {
        result.answerincomplete = true;
    } else if (scoreRetention != "best") {
        result.answercorrect = result.answerincomplete = false;
        result.pointsearned = 0;
    }
    return judged;
}

ScoreSnapshot QuizScoreEngine::CalculateScore(const QuestionStore& questions, std::string_view scoringMode) {
    ScoreSnapshot snapshot;
    QuizScore& score = snapshot.score;
    for (auto& question : questions) {
        auto worth = float(question->definition.points);
        score.raw += float(question->result.pointsearned);
        score.max += worth;
        if (!question->result.answered) continue;
        snapshot.answeredCount++;
        snapshot.answeredMaxScore += worth;
    }
    if (scoringMode == "dynamic") score.max = snapshot.answeredMaxScore;
    score.scaled = score.max > 0 ? std::clamp(score.raw / score.max, 0.0f, 1.0f) : 0;
    return snapshot;
}

} // namespace lumora
