#pragma once

#include "learning/quiz/questions/Question.h"
#include "learning/reports/ReportColumns.h"

namespace lumora {

class QuizManager;

/// The state of a quiz when its report was requested. It is a copy, which any thread may read.
struct QuizReportData {
    static QuizReportData Build(const QuizManager& quiz, const QuizSettings& settings, ReportReader reader);
    /// An author's text in the form that the visitor has read: in the tour's language, and without tags. Main thread.
    static std::string AsRead(const std::string& text, ReportReader reader);

    /// With two decimals at most: a float would be written with digits that it does not really have.
    static Json ShortNumber(float value);

    ReportReader reader = ReportReader::Trusted;
    /// The id of a report. Two reports have the same id only when a crash makes a quiz end twice.
    std::string reportId;
    std::string quizName, reportTitle, date, time, userName, tourName;
    float score = 0, scoreMax = 0, scoreToPass = 0, scorePercentage = 0;
    bool completed = false, passed = false;
    /// Counts of the reported questions. Incomplete ones also count as incorrect, those of a survey as neither.
    int questionsCorrect = 0, questionsIncomplete = 0, questionsIncorrect = 0;
    int questionsAnswered = 0, questionsUnanswered = 0, questionsTotal = 0;
    /// All but those of a survey.
    int questionsJudged = 0;
    /// Zero: has not started, or ended, yet.
    WallTime timeStarted, timeFinished;
    /// In seconds.
    int timeElapsed = 0, timeElapsedAbsolute = 0;
    /// All questions, also hidden ones.
    std::vector<QuestionRuntime> questions;
    std::string hmacKey;

    std::vector<const QuestionRuntime*> GetReportableQuestions() const;
    /// The answer that counts, in the form that the visitor has read, with a line for each part.
    static std::string AnswerText(const QuestionRuntime& question);

    /// The data in a page or a PDF, as JSON; unwanted parts are empty. They never contain the right answers.
    struct Texts {
        std::string info, summary, details;
    };
    Texts ToJson(bool withSummary, bool withDetails) const;
};

} // namespace lumora
