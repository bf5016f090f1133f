#pragma once

#include "learning/quiz/questions/QuestionStore.h"

namespace lumora {

struct QuizScore {
    /// `scaled` is raw / max, from 0 to 1.
    float raw = 0, min = 0, max = 0, scaled = 0;

    /// With points that no question has given. The highest score stays.
    QuizScore With(float bonus) const;
    /// The same as `scaled`, to four places: learning platforms compare what they are told.
    double Share() const;
};

struct ScoreSnapshot {
    int answeredCount = 0;
    /// The highest score for the answered questions.
    float answeredMaxScore = 0;
    QuizScore score;
};

/// Judges answers and counts points.
class QuizScoreEngine {
public:
    /// Stores the answer in `result` if the retention lets it count: "first", "best", else the last one.
    static AnswerResult CheckAnswer(const QuestionDefinition& question, Result& result,
                                    const std::vector<std::string>& userAnswer, std::string_view scoreRetention);
    /// Judges all answers in `result` once more, in their order: the question's author may have corrected the key.
    static void CheckAgain(const QuestionDefinition& question, Result& result, std::string_view scoreRetention);
    static ScoreSnapshot CalculateScore(const QuestionStore& questions, std::string_view scoringMode);
};

} // namespace lumora
