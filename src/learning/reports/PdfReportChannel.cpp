#include "learning/reports/PdfReportChannel.h"

#include "engine/base/Digests.h"
#include "engine/base/Random.h"
#include "engine/base/Texts.h"
#include "learning/reports/ReportFile.h"
#include "learning/reports/ReportPages.h"

#include <fmt/format.h>
#include <poppler-document.h>

namespace lumora {

namespace {

std::string YesOrNo(bool yes) { return yes ? "Yes" : "No"; }

std::string TimeTaken(int seconds) {
    std::string text = fmt::format("{}m {}s", seconds / 60 % 60, seconds % 60);
    return seconds < 3600 ? text : fmt::format("{}h {}", seconds / 3600, text);
}

void DrawInfo(ReportPages& pages, const QuizReportData& data) {
    pages.DrawSectionHeader("Info");
    pages.DrawKeyValue("Quiz Name:", data.quizName);
    if (!data.userName.empty()) pages.DrawKeyValue("Name:", data.userName);
    if (!data.tourName.empty() && data.tourName != data.quizName) pages.DrawKeyValue("Tour:", data.tourName);
    pages.DrawKeyValue("Date:", data.date);
    pages.DrawKeyValue("Time:", data.time);
}

void DrawSummary(ReportPages& pages, const QuizReportData& data) {
    pages.DrawSectionHeader("Summary");
    pages.DrawKeyValue("Score:", fmt::format("{} / {} ({}%)", WriteRounded(data.score, 2),
                                             WriteRounded(data.scoreMax, 2), WriteRounded(data.scorePercentage, 0)));
    pages.DrawKeyValue("Passed:", YesOrNo(data.passed));
    pages.DrawKeyValue("Completed:", YesOrNo(data.completed));
    pages.DrawKeyValue("Questions Correct:", std::to_string(data.questionsCorrect));
    pages.DrawKeyValue("Questions Incorrect:", std::to_string(data.questionsIncorrect));
    pages.DrawKeyValue("Time Elapsed:", TimeTaken(data.timeElapsed));
}

void DrawQuestions(ReportPages& pages, const QuizReportData& data) {
    pages.DrawSectionHeader("Questions");
    pages.DrawTableHead({"#", "Question", "Answer", "Correct", "Points"});
    int number = 0;
    for (const QuestionRuntime* question : data.GetReportableQuestions()) {
        const Result& result = question->result;
        std::string verdict = !result.answered                  ? "Not answered"
                              : question->definition.IsSurvey() ? ""
                              : result.answerincomplete         ? "Incomplete"
                                                                : YesOrNo(result.answercorrect);
        pages.DrawTableRow({std::to_string(++number), question->definition.question,
                            QuizReportData::AnswerText(*question), verdict,
                            fmt::format("{} / {}", result.pointsearned, question->definition.points)});
    }
}

std::string DrawReport(const QuizReportData& data, const Report& settings) {
    std::string title = data.reportTitle.empty() ? "Quiz Report" : data.reportTitle;
    // The footer identifies loose pages.
    std::vector<std::string> footer{data.userName, data.quizName, data.date};
    std::erase(footer, "");
    ReportPages pages(title, "VR Lumora Pro", Join(footer, "  ·  "));
    pages.DrawTitleBar(title);
    DrawInfo(pages, data);
    if (settings.allowsummary) DrawSummary(pages, data);
    if (settings.allowdetails) DrawQuestions(pages, data);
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
        throw std::runtime_error("The PDF could not be signed");
    return *bytes;
}

} // namespace

IQuizReportChannel::Writing PdfReportChannel::Generate(Data data, const QuizSettings& settings) {
    if (data->questions.empty()) throw std::runtime_error("There are no questions to report");
    const Report& report = settings.report;
    ReportFile file(report.pdffilename, FileExtension(), data->reader);
    return [data, report, file](const Path& ownEarlier) {
        std::string pdf = DrawReport(*data, report);
        if (!data->hmacKey.empty()) pdf = SignedPdf(pdf, *data, report);
        return ReportText{std::move(pdf), file.MakeRoom(report, ownEarlier)};
    };
}

} // namespace lumora
