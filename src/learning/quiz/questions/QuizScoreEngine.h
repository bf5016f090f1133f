#pragma once

#include "learning/quiz/questions/QuestionStore.h"

namespace lumora {

/// How one answer was judged.
struct AnswerResult {
    bool correct = false;
    /// All that was chosen is right, but something is missing.
    bool incomplete = false;

    /// Under which a question has its reply and its script.
    std::string_view OutcomeKey() const { return correct ? "true" : incomplete ? "incomplete" : "false"; }
};

struct QuizScore {
    /// `scaled` is raw / max, from 0 to 1.
    float raw = 0, min = 0, max = 0, scaled = 0;
};

struct ScoreSnapshot {
    int answeredCount = 0;
    /// What the answered questions are worth.
    float answeredMaxScore = 0;
    QuizScore score;
};

/// Judges answers and counts points.
class QuizScoreEngine {
public:
    /// Enters it into `result` as far as the retention lets it count: "first", "best", else the last one.
    static AnswerResult CheckAnswer(const QuestionDefinition& question, Result& result,
                                    const std::vector<std::string>& userAnswer, std::string_view scoreRetention);
    static ScoreSnapshot CalculateScore(const QuestionStore& questions, std::string_view scoringMode);
};

} // namespace lumora
