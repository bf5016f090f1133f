#include "learning/reports/HtmlReportChannel.h"

#include "engine/base/Digests.h"
#include "engine/base/Texts.h"
#include "foundation/language/LanguageTools.h"
#include "foundation/storage/StorageManager.h"
#include "learning/reports/ReportFile.h"

#include <fmt/format.h>
#include <nlohmann/json.hpp>

namespace lumora {

namespace {

constexpr std::string_view dataMarker = "<!-- report data -->", dataScript = "<script id=\"report-data\">";
constexpr std::string_view withoutScripts = "<!-- needs script -->";

/// The page's own words in the language that the visitor reads now.
Json PageWords() {
    Json words;
    words["Language"] = LanguageTools::CurrentLanguageCode();
    for (std::string name :
         {"Answer",       "Attempts",    "Correct",      "Duration",  "DurationLong", "Incomplete", "Incorrect",
          "NeedsScript",  "NotAnswered", "NotCompleted", "NotPassed", "Of",           "Passed",     "Points",
          "PointsToPass", "Question",    "Questions",    "Result",    "Score",        "TimeTaken",  "Title"})
        words[name] = LanguageTools::GetTranslation("ReportPage/" + name);
    return words;
}

std::string ReadReportTemplate(const ReportFile& own) {
    auto page = ReadFile(own.Allowed());
    // A file with data is an earlier report and no template: a tour could use it to send away another visitor's report.
    if (page && page->find(dataScript) == page->npos) return *page;
    Failure error;
    page = ReadFile(Folders::Assets() / "texts" / "report.html", &error);
    if (!page) throw Failed(error);
    return *page;
}

std::string DataBlock(const QuizReportData& data, const Report& settings, const Json& words) {
    auto texts = data.ToJson(settings.allowsummary, settings.allowdetails);
    std::vector<std::string> values{ToBase64(texts.info), ToBase64(texts.summary), ToBase64(texts.details)};
    std::string block =
        fmt::format("{}\nvar infoData = \"{}\";\nvar summaryData = \"{}\";\nvar detailsData = \"{}\";\n", dataScript,
                    values[0], values[1], values[2]);
    if (!data.hmacKey.empty())
        block += fmt::format("var signature = \"{}\";\n", HmacSha256(data.hmacKey, Join(values, ".")));
    return block + fmt::format("var wordsData = \"{}\";\n</script>", ToBase64(WriteJson(words)));
}

std::string WithDataBlock(std::string page, const std::string& block) {
    if (size_t at = page.find(dataMarker); at != page.npos) return page.replace(at, dataMarker.size(), block);
    std::string lower = LowerAscii(page);
    size_t at = lower.find("<script");
    if (at == lower.npos) at = lower.find("</head>");
    return page.insert(std::min(at, page.size()), block);
}

} // namespace

IQuizReportChannel::Writing HtmlReportChannel::Generate(Data data, const QuizSettings& settings) {
    const Report& report = settings.report;
    ReportFile file(report.filename, FileExtension(), data->reader);
    ReportFile own(report.templatePath, EndsWithIgnoringCase(report.templatePath, ".htm") ? ".htm" : ".html",
                   ReportReader::Trusted, StorageManager::templatesPath);
    return [=, words = PageWords()](const Path& ownEarlier) {
        std::string page = WithDataBlock(ReadReportTemplate(own), DataBlock(*data, report, words));
        page = Replace(std::move(page), withoutScripts, words["NeedsScript"].get<std::string>());
        return ReportText{std::move(page), file.MakeRoom(report, ownEarlier)};
    };
}

} // namespace lumora
