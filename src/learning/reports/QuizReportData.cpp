#include "learning/reports/QuizReportData.h"

#include "engine/base/Texts.h"
#include "engine/text/TextTags.h"
#include "foundation/edition/Customization.h"
#include "foundation/edition/EnumNames.h"
#include "foundation/language/ProjectTranslation.h"
#include "images/TextConverter.h"
#include "learning/quiz/QuizManager.h"
#include "learning/quiz/QuizOutcome.h"
#include "state/skin/SkinPlaceholders.h"
#include "state/tour/TourState.h"

#include <nlohmann/json.hpp>

namespace lumora {

namespace {

/// Files of older players don't say which answer counts.
const std::vector<std::string>& CountedAnswer(const Result& result) {
    return result.countedAnswer.empty() ? result.userAnswer : result.countedAnswer;
}

/// For "where is it?", the answers are the areas of the node: adds their titles.
void NameAreas(QuestionDefinition& question) {
    std::string node = question.questionid.substr(0, question.questionid.find('|'));
    for (const Record& hotspot : TourState::RecordsOf(TourState::open.hotspotsDict, node))
        if (!hotspot["title"].empty() && !question.answers.Has(hotspot["id"]))
            question.answers[hotspot["id"]] = hotspot["title"];
}

QuestionRuntime ForReport(const QuestionRuntime& question, ReportReader reader) {
    QuestionDefinition definition = question.definition;
    if (definition.Type().input == AnswerInput::Areas) NameAreas(definition);
    definition.title = QuizReportData::AsRead(definition.title, reader);
    definition.question = QuizReportData::AsRead(definition.question, reader);
    for (auto& [key, text] : definition.answers) text = QuizReportData::AsRead(text, reader);
    return {std::move(definition), question.result};
}

std::string TimeOrNothing(WallTime time) { return time == WallTime() ? "" : GetDateTime(time); }

Json SummaryOf(const QuizReportData& data) {
    auto ShortNumber = QuizReportData::ShortNumber;
    return {{"score", ShortNumber(data.score)},
            {"scoremax", ShortNumber(data.scoreMax)},
            {"scoretopass", ShortNumber(data.scoreToPass)},
            {"scorepercentage", ShortNumber(data.scorePercentage)},
            {"completed", data.completed},
            {"passed", data.passed},
            {"questionscorrect", data.questionsCorrect},
            {"questionsincomplete", data.questionsIncomplete},
            {"questionsincorrect", data.questionsIncorrect},
            {"questionsanswered", data.questionsAnswered},
            {"questionsunanswered", data.questionsUnanswered},
            {"questionstotal", data.questionsTotal},
            {"questionsjudged", data.questionsJudged},
            {"timestarted", TimeOrNothing(data.timeStarted)},
            {"timefinished", TimeOrNothing(data.timeFinished)},
            {"timeelapsed", data.timeElapsed},
            {"timeelapsedabsolute", data.timeElapsedAbsolute}};
}

Json DetailsOf(const QuestionRuntime& question) {
    auto& [definition, result] = question;
    return {{"questionid", definition.questionid},
            {"title", definition.title},
            {"question", definition.question},
            {"questionmode", NameOf(definition.questionMode)},
            {"points", definition.points},
            {"pointsearned", result.pointsearned},
            {"answered", result.answered},
            {"survey", definition.IsSurvey()},
            {"answercorrect", result.answercorrect},
            {"answerincomplete", result.answerincomplete},
            {"answeredtext", Join(CountedAnswer(result), ",")},
            {"answer", QuizReportData::AnswerText(question)},
            {"attempts", result.attempts.size()},
            {"timeelapsed", QuizReportData::ShortNumber(result.timeelapsed)},
            {"allowretry", definition.allowretry},
            {"pointsonretry", definition.pointsonretry}};
}

} // namespace

Json QuizReportData::ShortNumber(float value) { return ParseJson(WriteRounded(value, 2)).value_or(0); }

std::string QuizReportData::AsRead(const std::string& text, ReportReader reader) {
    std::string read = UnsealFor(reader, SkinPlaceholders::FormatSealed(QuizOutcome::ResolveTextPlaceholders(
                                             ProjectTranslation::GetTranslation(text))));
    if (read.find_first_of("<&") == read.npos) return read;
    return std::string(Trim(TaggedText(TextConverter::Convert(read), {}).plain));
}

QuizReportData QuizReportData::Build(const QuizManager& quiz, const QuizSettings& settings, ReportReader reader) {
    QuizReportData data{.reader = reader};
    data.tourName = FormatForReport("$(upt)", reader);
    data.userName = FormatForReport("$(*username)", reader);
    data.quizName = settings.quizname.empty() ? data.tourName : AsRead(settings.quizname, reader);
    data.reportTitle = AsRead(settings.report.title, reader);
    data.date = GetDate();
    data.time = GetTime();
    QuizScore score = quiz.LatestScore();
    data.score = score.raw;
    data.scoreMax = score.max;
    data.scoreToPass = quiz.ScoreToPass();
    data.scorePercentage = score.scaled * 100;
    data.completed = quiz.QuizCompleted();
    data.passed = quiz.QuizPassed();
    data.timeStarted = quiz.run.session.StartTimeUtc();
    data.timeFinished = quiz.run.session.EndTimeUtc().value_or(WallTime());
    data.timeElapsed = data.timeElapsedAbsolute = int(quiz.run.session.Elapsed());
    const std::string& ownKey = settings.report.hmackey;
    data.hmacKey = ownKey.empty() ? Customization::Get().appQuestionSettings.reportHmacKey : ownKey;

    data.questions.reserve(size_t(quiz.questions.Count()));
    for (auto& question : quiz.questions) data.questions.push_back(ForReport(*question, reader));
    for (const QuestionRuntime* question : data.GetReportableQuestions()) {
        const Result& result = question->result;
        data.questionsTotal++;
        data.questionsJudged += !question->definition.IsSurvey();
        (result.answered ? data.questionsAnswered : data.questionsUnanswered)++;
        if (!result.answered || question->definition.IsSurvey()) continue;
        (result.answercorrect ? data.questionsCorrect : data.questionsIncorrect)++;
        data.questionsIncomplete += result.answerincomplete;
    }
    return data;
}

std::vector<const QuestionRuntime*> QuizReportData::GetReportableQuestions() const {
    std::vector<const QuestionRuntime*> shown;
    for (const QuestionRuntime& question : questions)
        if (!question.definition.hidefromreport) shown.push_back(&question);
    return shown;
}

std::string QuizReportData::AnswerText(const QuestionRuntime& question) {
    std::vector<std::string> parts = CountedAnswer(question.result);
    if (question.definition.Type().IsTyped()) return Join(parts, ",");
    for (std::string& part : parts)
        if (const std::string* text = question.definition.answers.Find(part)) part = *text;
    return Join(parts, "\n");
}

QuizReportData::Texts QuizReportData::ToJson(bool withSummary, bool withDetails) const {
    Json info{{"quizname", quizName}, {"reporttitle", reportTitle}, {"date", date}, {"time", time}};
    if (!userName.empty()) info["username"] = userName;
    info["tourname"] = tourName;
    Json details = Json::array();
    for (const QuestionRuntime* question : GetReportableQuestions()) details.push_back(DetailsOf(*question));
    return {WriteJson(info), withSummary ? WriteJson(SummaryOf(*this)) : "", withDetails ? WriteJson(details) : ""};
}

} // namespace lumora
