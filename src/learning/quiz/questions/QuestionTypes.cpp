#include "learning/quiz/questions/QuestionTypes.h"

#include "engine/base/Pattern.h"
#include "engine/base/Texts.h"
#include "foundation/language/ProjectTranslation.h"
#include "foundation/values/TextMatch.h"
#include "learning/quiz/questions/AuthoredQuotes.h"
#include "learning/quiz/questions/Question.h"

#include <algorithm>

namespace lumora {

using GivenAnswer = std::vector<std::string>;

std::string ComparableKey(std::string_view key) { return Replace(WithPlainQuotes(key), " ", ""); }

AnswerResult SelectionChecker(const QuestionDefinition& question, const GivenAnswer& chosen) {
    const auto& listed = question.answerList;
    if (listed.empty()) return {};
    auto isListed = [&](const std::string& key) { return std::ranges::count(listed, ComparableKey(key)) > 0; };
    if (question.answerMode != AnswerMode::More) return {.correct = isListed(chosen.front())};
    bool allListed = std::ranges::all_of(chosen, isListed), asMany = chosen.size() == listed.size();
    return {.correct = allListed && asMany, .incomplete = allListed && !asMany};
}

AnswerResult OrderChecker(const QuestionDefinition& question, const GivenAnswer& order) {
    return {.correct = std::ranges::equal(order, question.answerList, {}, ComparableKey)};
}

AnswerResult TextChecker(const QuestionDefinition& question, const GivenAnswer& typed) {
    // A typed text such as "salt & pepper" must match the answer as it was written, or one of the texts between bars.
    std::vector<std::string> accepted{question.answer};
    for (auto& written : ProjectTranslation::InAllLanguages(question.writtenAnswer))
        for (auto& text : Split(written, "|")) accepted.push_back(text);
    std::string given = WithPlainQuotes(typed.front());
    return {.correct = std::ranges::any_of(accepted, [&](const std::string& text) {
                return IsFuzzyMatch(Trim(given), Trim(text), question.fuzzyfactor, question.casesensitive);
            })};
}

/// People write a thousand as 1,000 or 1.000, whatever language is on, and the field keeps the first point alone. So
/// before groups of three digits, a point may be one or not: both readings count.
AnswerResult NumberChecker(const QuestionDefinition& question, const GivenAnswer& typed) {
    static const Pattern inThousands(R"(^-?[1-9][0-9]{0,2}[.,][0-9]{3}([.,]?[0-9]{3})*$)");
    const std::string& number = typed.front();
    auto isRight = [&](const std::string& reading) {
        return CompareWithTolerance(reading, question.answer, question.tolerance);
    };
    bool isGrouped = inThousands.Matches(number);
    return {.correct = (isGrouped && isRight(Replace(Replace(number, ",", ""), ".", ""))) || isRight(number)};
}

} // namespace lumora
