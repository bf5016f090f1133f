#include "learning/quiz/questions/QuizScoreEngine.h"

#include "engine/base/Texts.h"
#include "foundation/values/TextMatch.h"

#include <algorithm>

namespace lumora {

namespace {

using GivenAnswer = std::vector<std::string>;

AnswerResult SelectionChecker(const QuestionDefinition& question, const GivenAnswer& chosen) {
    const auto& listed = question.answerList;
    if (listed.empty()) return {};
    // The list has no blanks any more, but the id of an area may have some.
    auto isListed = [&](const std::string& key) { return std::ranges::count(listed, Replace(key, " ", "")) > 0; };
    if (question.answerMode != AnswerMode::More) return {.correct = isListed(chosen.front())};
    bool allListed = std::ranges::all_of(chosen, isListed), asMany = chosen.size() == listed.size();
    return {.correct = allListed && asMany, .incomplete = allListed && !asMany};
}

bool OrderChecker(const QuestionDefinition& question, const GivenAnswer& order) {
    return Join(order, ",") == question.answer || order == question.answerList;
}

bool TextChecker(const QuestionDefinition& question, const std::string& typed) {
    // A typed text such as "salt & pepper" must match the answer as it was written, or one of the texts between bars.
    std::vector<std::string> accepted = Split(question.writtenAnswer, "|");
    accepted.push_back(question.answer);
    return std::ranges::any_of(accepted, [&](const std::string& text) {
        return IsFuzzyMatch(Trim(typed), Trim(text), question.fuzzyfactor, question.casesensitive);
    });
}

bool NumberChecker(const QuestionDefinition& question, const std::string& typed) {
    return CompareWithTolerance(typed, question.answer, question.tolerance);
}

AnswerResult JudgeAnswer(const QuestionDefinition& question, const GivenAnswer& answer) {
    if (answer.empty()) return {};
    switch (question.questionMode) {
    case QuestionMode::MultipleChoice:
    case QuestionMode::Locate: return SelectionChecker(question, answer);
    case QuestionMode::Order: return {.correct = OrderChecker(question, answer)};
    case QuestionMode::Text: return {.correct = TextChecker(question, answer.front())};
    case QuestionMode::Number: return {.correct = NumberChecker(question, answer.front())};
    default: return {};
    }
}

} // namespace

AnswerResult QuizScoreEngine::CheckAnswer(const QuestionDefinition& question, Result& result,
                                          const std::vector<std::string>& userAnswer, std::string_view scoreRetention) {
    AnswerResult judged = JudgeAnswer(question, userAnswer);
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
