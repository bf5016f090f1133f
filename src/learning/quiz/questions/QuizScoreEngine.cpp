#include "learning/quiz/questions/QuizScoreEngine.h"

#include <algorithm>
#include <cmath>

namespace lumora {

QuizScore QuizScore::With(float bonus) const {
    float points = raw + bonus;
    return {points, min, max, max > 0 ? std::clamp(points / max, 0.0f, 1.0f) : 0};
}

double QuizScore::Share() const {
    return max > 0 ? std::round(1e4 * double(std::clamp(raw, 0.0f, max)) / double(max)) / 1e4 : 0;
}

/// Stores the judgement of an answer if the retention lets it count.
static AnswerResult Judge(const QuestionDefinition& question, Result& result,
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

AnswerResult QuizScoreEngine::CheckAnswer(const QuestionDefinition& question, Result& result,
                                          const std::vector<std::string>& userAnswer, std::string_view scoreRetention) {
    bool isFirst = !result.answered;
    AnswerResult judged = Judge(question, result, userAnswer, scoreRetention);
    bool decides = judged.correct == result.answercorrect && judged.incomplete == result.answerincomplete;
    if (isFirst || (scoreRetention != "first" && decides)) result.countedAnswer = userAnswer;
    return judged;
}

void QuizScoreEngine::CheckAgain(const QuestionDefinition& question, Result& result, std::string_view scoreRetention) {
    if (result.attempts.empty()) return;
    result.answered = result.answercorrect = result.answerincomplete = false;
    result.pointsearned = result.attemptsuntilcorrect = 0;
    for (Attempt& attempt : result.attempts) {
        AnswerResult judged = CheckAnswer(question, result, attempt.userAnswer, scoreRetention);
        attempt.correct = judged.correct;
        attempt.incomplete = judged.incomplete;
        attempt.pointsEarned = result.pointsearned;
    }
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
    score = score.With(0);
    return snapshot;
}

} // namespace lumora
