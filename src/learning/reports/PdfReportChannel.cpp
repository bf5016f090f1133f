#include "learning/reports/PdfReportChannel.h"

#include "engine/base/Digests.h"
#include "engine/base/Random.h"
#include "engine/base/Texts.h"
#include "foundation/language/LanguageTools.h"
#include "learning/reports/ReportFile.h"
#include "learning/reports/ReportPages.h"

#include <fmt/format.h>
#include <poppler-document.h>

#include <map>

namespace lumora {

namespace {

/// The words on the paper, in the language that the visitor reads when this is made. Any thread may read them.
class PaperWords {
public:
    PaperWords() {
        for (std::string term : {"ReportPage/Answer",       "ReportPage/Correct",       "ReportPage/Duration",
                                 "ReportPage/DurationLong", "ReportPage/Incomplete",    "ReportPage/NotAnswered",
                                 "ReportPage/Points",       "ReportPage/Question",      "ReportPage/Questions",
                                 "ReportPage/Title",        "ReportPaper/Completed",    "ReportPaper/Correct",
                                 "ReportPaper/Date",        "ReportPaper/DecimalPoint", "ReportPaper/Incorrect",
                                 "ReportPaper/Info",        "ReportPaper/Name",         "ReportPaper/No",
                                 "ReportPaper/PageNumber",  "ReportPaper/Passed",       "ReportPaper/Quiz",
                                 "ReportPaper/Score",       "ReportPaper/Summary",      "ReportPaper/Time",
                                 "ReportPaper/TimeElapsed", "ReportPaper/Tour",         "ReportPaper/Yes"})
            texts[term] = LanguageTools::GetTranslation(term);
    }
    const std::string& operator[](const std::string& term) const { return texts.at(term); }
    const std::string& YesOrNo(bool yes) const { return texts.at(yes ? "ReportPaper/Yes" : "ReportPaper/No"); }
    std::string Number(float value, int digits) const {
        return Replace(WriteRounded(value, digits), ".", texts.at("ReportPaper/DecimalPoint"));
    }
    std::string Duration(int seconds) const {
        std::vector<int> parts{seconds / 60 % 60, seconds % 60};
        if (seconds >= 3600) parts.insert(parts.begin(), seconds / 3600);
        std::string text = texts.at(parts.size() > 2 ? "ReportPage/DurationLong" : "ReportPage/Duration");
        for (size_t at = 0; at < parts.size(); at++)
            text = Replace(text, fmt::format("{{{}}}", at), std::to_string(parts[at]));
        return text;
    }

private:
    std::map<std::string, std::string> texts;
};

void DrawInfo(ReportPages& pages, const QuizReportData& data, const PaperWords& words) {
    pages.DrawSectionHeader(words["ReportPaper/Info"]);
    pages.DrawKeyValue(words["ReportPaper/Quiz"], data.quizName);
    if (!data.userName.empty()) pages.DrawKeyValue(words["ReportPaper/Name"], data.userName);
    if (!data.tourName.empty() && data.tourName != data.quizName)
        pages.DrawKeyValue(words["ReportPaper/Tour"], data.tourName);
    pages.DrawKeyValue(words["ReportPaper/Date"], data.date);
    pages.DrawKeyValue(words["ReportPaper/Time"], data.time);
}

void DrawSummary(ReportPages& pages, const QuizReportData& data, const PaperWords& words) {
    pages.DrawSectionHeader(words["ReportPaper/Summary"]);
    pages.DrawKeyValue(words["ReportPaper/Score"],
                       fmt::format("{} / {} ({}%)", words.Number(data.score, 2), words.Number(data.scoreMax, 2),
                                   words.Number(data.scorePercentage, 0)));
    pages.DrawKeyValue(words["ReportPaper/Passed"], words.YesOrNo(data.passed));
    pages.DrawKeyValue(words["ReportPaper/Completed"], words.YesOrNo(data.completed));
    pages.DrawKeyValue(words["ReportPaper/Correct"], std::to_string(data.questionsCorrect));
    pages.DrawKeyValue(words["ReportPaper/Incorrect"], std::to_string(data.questionsIncorrect));
    pages.DrawKeyValue(words["ReportPaper/TimeElapsed"], words.Duration(data.timeElapsed));
}

/// Judges as the page does.
std::string VerdictOn(const QuestionRuntime& question, const PaperWords& words) {
    const Result& result = question.result;
    if (!result.answered) return words["ReportPage/NotAnswered"];
    if (question.definition.IsSurvey()) return {};
    bool isPartly = result.answerincomplete && !result.answercorrect;
    return isPartly ? words["ReportPage/Incomplete"] : words.YesOrNo(result.answercorrect);
}

void DrawQuestions(ReportPages& pages, const QuizReportData& data, const PaperWords& words) {
    pages.DrawSectionHeader(words["ReportPage/Questions"]);
    pages.DrawTableHead({"#", words["ReportPage/Question"], words["ReportPage/Answer"], words["ReportPage/Correct"],
                         words["ReportPage/Points"]});
    int number = 0;
    for (const QuestionRuntime* question : data.GetReportableQuestions())
        pages.DrawTableRow({std::to_string(++number), question->definition.question,
                            QuizReportData::AnswerText(*question), VerdictOn(*question, words),
                            fmt::format("{} / {}", question->result.pointsearned, question->definition.points)});
}

std::string DrawReport(const QuizReportData& data, const Report& settings, const PaperWords& words) {
    const std::string usual = "Quiz Report", title = data.reportTitle.empty() ? usual : data.reportTitle;
    // The footer identifies loose pages.
    std::vector<std::string> footer{data.userName, data.quizName, data.date};
    std::erase(footer, "");
    ReportPages pages(title, "VR Lumora Pro", Join(footer, "  ·  "), words["ReportPaper/PageNumber"]);
    pages.DrawTitleBar(title == usual ? words["ReportPage/Title"] : title);
    DrawInfo(pages, data, words);
    if (settings.allowsummary) DrawSummary(pages, data, words);
    if (settings.allowdetails) DrawQuestions(pages, data, words);
    return pages.Finish();
}

/// Cairo writes only the usual entries, and poppler writes only to a file.
std::string SignedPdf(const std::string& pdf, const QuizReportData& data, const Report& settings) {
    auto texts = data.ToJson(settings.allowsummary, settings.allowdetails);
    auto orNull = [](const std::string& json) { return json.empty() ? "null" : json; };
    std::string content = ToBase64(fmt::format(R"({{"info":{},"summary":{},"details":{}}})", texts.info,
                                               orNull(texts.summary), orNull(texts.details)));
    std::unique_ptr<poppler::document> document(poppler::document::load_from_raw_data(pdf.data(), int(pdf.size())));
    Path scratch = Folders::Cache() / (NewUuid() + ".pdf");
    bool saved =
        document && document->set_info_key("X-Quiz-Content", poppler::ustring::from_latin1(content)) &&
        document->set_info_key("X-Quiz-HMAC", poppler::ustring::from_latin1(HmacSha256(data.hmacKey, content))) &&
        document->save(scratch.string());
    auto bytes = saved ? ReadFile(scratch) : std::nullopt;
    std::filesystem::remove(scratch);
    // Poppler does not notice a full disk.
    if (!bytes || !Trim(*bytes).ends_with("%%EOF") || bytes->size() <= pdf.size())
        throw Failed(Failure::Kind::NotSaved, "The PDF could not be signed");
    return *bytes;
}

} // namespace

IQuizReportChannel::Writing PdfReportChannel::Generate(Data data, const QuizSettings& settings) {
    if (data->questions.empty()) throw std::runtime_error("There are no questions to report");
    const Report& report = settings.report;
    ReportFile file(report.pdffilename, FileExtension(), data->reader);
    return [data, report, file, words = PaperWords()](const Path& ownEarlier) {
        std::string pdf = DrawReport(*data, report, words);
        if (!data->hmacKey.empty()) pdf = SignedPdf(pdf, *data, report);
        return ReportText{std::move(pdf), file.MakeRoom(report, ownEarlier)};
    };
}

} // namespace lumora
