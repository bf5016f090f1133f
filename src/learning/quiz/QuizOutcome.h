#pragma once

#include "learning/quiz/questions/QuizScoreEngine.h"

namespace lumora {

/// The rules around an answer, whoever shows its question.
class QuizOutcome {
public:
    /// Whether it can be answered again; else the edition may let it be read.
    enum class OpenMode { Normal, ReadOnly, Refuse };
    static OpenMode ResolveOpenMode(const QuestionRuntime& question);

    /// After it has been scored.
    static void RecordAttempt(Result& result, std::vector<std::string> userAnswer, AnswerResult judged);

    /// The script of the outcome, then those of the answers given.
    static std::string BuildFinalActions(const QuestionRuntime& question, AnswerResult judged);
    /// What comes first: that script, or the question's end.
    enum class Dispatch { ShowResultDeferred, EndThenActions, ActionsThenEnd, EndSilently };
    static Dispatch ChooseDispatch(std::string_view finalActions);
    /// The scripts of its end.
    static std::vector<std::string> EndActions(const QuestionDefinition& question, bool isCancelled);

    // In what these two give, whatever a viewer typed is still sealed (SealedText.h).
    /// The replies, then the score.
    static std::string BuildResultText(const QuestionRuntime& question, AnswerResult judged);
    /// "%name%" and "{[name]}" become the variable of that name, where there is one.
    static std::string ResolveTextPlaceholders(const std::string& text);
};

} // namespace lumora
