#include "learning/quiz/QuizOutcome.h"

#include "engine/base/Pattern.h"
#include "foundation/edition/Customization.h"
#include "foundation/language/ProjectTranslation.h"
#include "foundation/values/TextMatch.h"
#include "learning/quiz/QuizManager.h"
#include "learning/quiz/questions/AuthoredQuotes.h"
#include "state/skin/SkinPlaceholders.h"
#include "state/skin/SkinVariables.h"

namespace lumora {

namespace {

std::string TextUnder(const OrderedMap<std::string>& texts, std::string_view key) {
    const std::string* found = texts.Find(key);
    return found ? *found : std::string();
}

/// The author's texts for each of the given answers.
std::vector<std::string> TextsOfAnswer(const OrderedMap<std::string>& texts, const QuestionRuntime& question) {
    // These keys have another meaning: a user who types "true" or "after" must not get the texts for them.
    static constexpr std::string_view reserved[] = {"true", "false", "incomplete", "before", "after", "cancel"};
    const QuestionDefinition& asked = question.definition;
    OrderedMap<std::string> byAnswer = texts;
    for (auto key : reserved) byAnswer.Remove(key);
    // What is typed counts in each language of the tour.
    for (auto& [key, text] : asked.Type().IsTyped() ? OrderedMap(byAnswer) : OrderedMap<std::string>())
        for (auto& translated : ProjectTranslation::InAllLanguages(key))
            if (!byAnswer.Has(translated)) byAnswer[translated] = text;
    std::vector<std::string> found;
    for (auto& given : question.result.userAnswer)
        if (auto text =
                GetFuzzyMatchString(byAnswer, Trim(WithPlainQuotes(given)), asked.fuzzyfactor, asked.casesensitive))
            found.push_back(std::move(*text));
    return found;
}

std::string ReplaceMatches(const Pattern& pattern, std::string_view text, const std::string& with) {
    return pattern.ReplaceAll(text, [&with](auto&) { return with; });
}

} // namespace

QuizOutcome::OpenMode QuizOutcome::ResolveOpenMode(const QuestionRuntime& question) {
    const QuizManager& quiz = QuizManager::The();
    if (quiz.CanBeAnswered(question)) return quiz.StaysRight(question) ? OpenMode::ReadOnly : OpenMode::Normal;
    return Customization::Get().appQuestionSettings.legacyQuizReopenReadOnly ? OpenMode::ReadOnly : OpenMode::Refuse;
}

void QuizOutcome::RecordAttempt(Result& result, std::vector<std::string> userAnswer, AnswerResult judged) {
    std::string text = Join(userAnswer, ",");
    result.timeend = float(Time::Real());
    AddAttempt(result, {.attemptNumber = int(result.attempts.size()) + 1,
                        .userAnswer = std::move(userAnswer),
                        .answeredText = std::move(text),
                        .correct = judged.correct,
                        .incomplete = judged.incomplete,
                        .pointsEarned = result.pointsearned,
                        // A snapshot keeps times in milliseconds only.
                        .wallClockTime = std::chrono::floor<std::chrono::milliseconds>(Time::Wall()),
                        .durationSeconds = result.timeend - result.timestart});
}

void QuizOutcome::AddAttempt(Result& result, Attempt attempt) {
    result.answeredtext = attempt.answeredText;
    result.lastAnswer = result.userAnswer = attempt.userAnswer;
    result.timeelapsed = attempt.durationSeconds;
    result.timeelapsedabsolute += attempt.durationSeconds;
    result.answerDateTime = attempt.wallClockTime;
    result.attempts.push_back(std::move(attempt));
}

std::string QuizOutcome::BuildFinalActions(const QuestionRuntime& question, AnswerResult judged) {
    const auto& actions = question.definition.actions;
    std::string script = TextUnder(actions, judged.OutcomeKey());
    if (script.empty() && judged.incomplete) script = TextUnder(actions, "false");
    return script + Join(TextsOfAnswer(actions, question), "");
}

QuizOutcome::Dispatch QuizOutcome::ChooseDispatch(std::string_view finalActions) {
    if (ContainsIgnoringCase(finalActions, "showresult(")) return Dispatch::ShowResultDeferred;
    if (finalActions.empty()) return Dispatch::EndSilently;
    return Customization::Get().appQuestionSettings.legacyQuizActionOrder ? Dispatch::ActionsThenEnd
                                                                          : Dispatch::EndThenActions;
}

std::vector<std::string> QuizOutcome::EndActions(const QuestionDefinition& question, bool isCancelled) {
    std::vector<std::string> scripts;
    if (!isCancelled || Customization::Get().appQuestionSettings.legacyQuizCancelFiresAfter)
        scripts.push_back(TextUnder(question.actions, "after"));
    if (isCancelled) scripts.push_back(TextUnder(question.actions, "cancel"));
    std::erase(scripts, "");
    return scripts;
}

std::string QuizOutcome::BuildResultText(const QuestionRuntime& question, AnswerResult judged) {
    static const Pattern outerBreaks(R"(^\n+|\n+$)"), score("%score", Pattern::IgnoreCase);
    // Three forms of the same placeholder: reading the tour may have turned the second into the third.
    static const Pattern points(R"(%points%|\{\[points\]\}|\$\(\*points\))", Pattern::IgnoreCase);
    static const Pattern openPoints("%points", Pattern::IgnoreCase);
    const QuestionDefinition& asked = question.definition;

    // A translation is found by the text as it was written: alone, and with its placeholders.
    auto translated = ProjectTranslation::GetTranslation;
    bool asFalse = judged.incomplete && !asked.replies.Has("incomplete");
    std::string text = translated(TextUnder(asked.replies, asFalse ? "false" : judged.OutcomeKey()));
    for (auto& reply : TextsOfAnswer(asked.replies, question))
        text += (text.ends_with('\n') ? "" : "\n") + translated(reply);
    text = ReplaceMatches(outerBreaks, text, "");
    if (!asked.showscore.empty()) text += (text.empty() ? "" : "\n\n") + translated(asked.showscore);

    std::string earned = std::to_string(judged.correct ? question.result.pointsearned : 0);
    text = ResolveTextPlaceholders(ReplaceMatches(points, text, earned));
    text = ReplaceMatches(openPoints, ReplaceMatches(score, text, SkinVariables::GetText("score", "0")), earned);
    return SkinPlaceholders::FormatSealed(text);
}

std::string QuizOutcome::ResolveTextPlaceholders(const std::string& text) {
    static const Pattern named(R"((?|%(\w+)%|\{\[(\w+)\]\}))");
    return named.ReplaceAll(text, [](const Pattern::Match& match) {
        return SkinVariables::HasVariable(match[1]) ? SkinVariables::GetSealedValue(match[1]) : match[0];
    });
}

} // namespace lumora
