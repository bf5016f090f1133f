#pragma once

#include "learning/quiz/questions/Question.h"

namespace lumora {

class QuizManager;
struct QuizSettings;

/// A quiz as it stood when its report was asked for. A copy: any thread may read it.
struct QuizReportData {
    static QuizReportData Build(const QuizManager& quiz, const QuizSettings& settings);
    /// An author's text as the visitor read it: in the tour's language, and without tags. Main thread.
    static std::string AsRead(const std::string& text);

    /// Each report has its own. Only when a crash makes a quiz end twice, both reports have the same one.
    std::string reportId;
    std::string quizName, reportTitle, date, time, userName, tourName;
    float score = 0, scoreMax = 0, scoreToPass = 0, scorePercentage = 0;
    bool completed = false, passed = false;
    /// Of those that are reported; an incomplete one is incorrect too.
    int questionsCorrect = 0, questionsIncomplete = 0, questionsIncorrect = 0;
    int questionsAnswered = 0, questionsUnanswered = 0, questionsTotal = 0;
    /// Zero: not yet.
    WallTime timeStarted, timeFinished;
    /// Seconds.
    int timeElapsed = 0, timeElapsedAbsolute = 0;
    /// Hidden ones too.
    std::vector<QuestionRuntime> questions;
    std::string hmacKey;

    std::vector<const QuestionRuntime*> GetReportableQuestions() const;
    /// The answer that counts, as the visitor read it, with a line for each of its parts.
    static std::string AnswerText(const QuestionRuntime& question);

    /// What a page and a PDF hold as JSON; what is not wanted is empty. The right answers are never in it.
    struct Texts {
        std::string info, summary, details;
    };
    Texts ToJson(bool withSummary, bool withDetails) const;
};

} // namespace lumora
