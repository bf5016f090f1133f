#pragma once

#include "learning/quiz/questions/QuizScoreEngine.h"

namespace lumora {

/// The rules for an answer, which are the same for all views of a question.
class QuizOutcome {
public:
    /// Whether the question can be answered again. If not, the edition may still let users read it.
    enum class OpenMode { Normal, ReadOnly, Refuse };
    static OpenMode ResolveOpenMode(const QuestionRuntime& question);

    /// Call this after the answer was scored.
    static void RecordAttempt(Result& result, std::vector<std::string> userAnswer, AnswerResult judged);
    /// Makes an answer of earlier the last one. The caller has the question judged again.
    static void AddAttempt(Result& result, Attempt attempt);

    /// The script for the result, then the scripts for the given answers.
    static std::string BuildFinalActions(const QuestionRuntime& question, AnswerResult judged);
    /// What comes first: this script, or the question's end.
    enum class Dispatch { ShowResultDeferred, EndThenActions, ActionsThenEnd, EndSilently };
    static Dispatch ChooseDispatch(std::string_view finalActions);
    /// The scripts for the question's end.
    static std::vector<std::string> EndActions(const QuestionDefinition& question, bool isCancelled);

    // In the results of these two functions, text that a viewer typed is still sealed (SealedText.h).
    /// The replies, then the score.
    static std::string BuildResultText(const QuestionRuntime& question, AnswerResult judged);
    /// Replaces "%name%" and "{[name]}" by the variable of that name, if it exists.
    static std::string ResolveTextPlaceholders(const std::string& text);
};

} // namespace lumora
