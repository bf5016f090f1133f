#include "learning/quiz/QuizSettings.h"

#include "engine/base/Log.h"
#include "engine/base/Texts.h"
#include "foundation/edition/Customization.h"
#include "foundation/values/TimeTexts.h"
#include "learning/quiz/questions/AuthoredJson.h"

#include <nlohmann/json.hpp>

namespace lumora {

namespace {

std::vector<ReportColumn> ReadReportColumns(const Json& format) {
    std::vector<ReportColumn> columns;
    const Json* listed = FindMember(format, "columns");
    if (!listed || listed->is_null()) return columns;
    if (!listed->is_array()) throw std::runtime_error("\"columns\" must be a list");
    for (auto& entry : *listed) {
        ReportColumn& column = columns.emplace_back();
        AuthoredJson(entry).Read("name", column.name);
        AuthoredJson(entry).Read("value", column.value);
    }
    return columns;
}

void PopulateReport(Report& report, const AuthoredJson& json) {
    json.Read("title", report.title);
    json.Read("allowsummary", report.allowsummary);
    json.Read("allowdetails", report.allowdetails);
    json.Read("fileoverwrite", report.fileoverwrite);
    json.Read("fileincrement", report.fileincrement);
    json.Read("hmackey", report.hmackey);
    json.Read("filesave", report.filesave);
    json.Read("filename", report.filename);
    json.Read("template", report.templatePath);
    json.Read("savetopdf", report.savetopdf);
    json.Read("pdffilename", report.pdffilename);
    json.Read("savetocsv", report.savetocsv);
    json.Read("csvfilename", report.csvfilename);
    if (auto* format = json.Nested("csvformat")) report.csvformat.columns = ReadReportColumns(*format);
    json.Read("savetogooglesheet", report.savetogooglesheet);
    json.Read("googlesheeturl", report.googlesheeturl);
    if (auto* format = json.Nested("googlesheetformat")) report.googlesheetformat.columns = ReadReportColumns(*format);
    json.Read("emailto", report.emailto);
    json.Read("emailfrom", report.emailfrom);
    json.Read("emailreplyto", report.emailreplyto);
    json.Read("emailsubject", report.emailsubject);
    json.Read("emailbody", report.emailbody);
    json.TellOfUnread();
}

void CompleteFormat(ReportFormat& format, std::string_view ofEdition) {
    if (format.columns.empty() && !Trim(ofEdition).empty()) format.SetFormatFromJson(ofEdition);
    if (format.columns.empty() || format.areUsual) format.SetFormatDefaults();
}

} // namespace

void ReportFormat::SetFormatFromJson(std::string_view json) {
    try {
        columns = ReadReportColumns(AuthoredJson::Parse(json));
    } catch (const std::runtime_error& error) {
        Log::Error("[ReportFormat] Failed to set CSV format from JSON: {}", error.what());
    }
}

void ReportFormat::SetFormatDefaults() {
    areUsual = true;
    columns = {{"TIMESTAMP", FormatUtc("%Y-%m-%dT%H:%M:%SZ")},
               {"USER_NAME", "$(*username)"},
               {"DEVICE_ID", "$(*lumo_device_id)"},
               {"TOUR_NAME", "$(upt)"},
               {"TOUR_STARTED", "$(*lumo_tour_startdatetime)"},
               {"QUIZ_STARTTIME", "$(*lumo_quiz_starttime)"},
               {"QUIZ_ENDTIME", "$(*lumo_quiz_endtime)"},
               {"QUIZ_COMPLETED", "$(*lumo_quiz_completed)"},
               {"QUIZ_MAXSCORE", "$(*lumo_quiz_scoremax)"},
               {"QUIZ_SCORE", "$(*lumo_quiz_score)"},
               {"QUIZ_PASSED", "$(*lumo_quiz_passed)"}};
}

QuizSettings::QuizSettings() { GetDefaults(); }

void QuizSettings::GetDefaults() {
    const AppQuestionSettings& edition = Customization::Get().appQuestionSettings;
    allowretry = edition.allowRetry;
    resetonretry = edition.resetOnRetry;
    pointsonretry = edition.pointsOnRetry;
    showscore = edition.showScore;
    randomize = edition.randomize;
    allowresume = edition.allowResume;
    scoreretention = edition.scoreRetention == "last" && !pointsonretry ? "first" : edition.scoreRetention;
    timelimit = edition.timeLimit;
    timelimitaction = edition.timeLimitAction;
    maxattempts = edition.maxAttempts;
    completionthreshold = edition.completionThreshold;
    lessonmode = edition.lessonMode;
    credit = edition.credit;

    report.filesave = edition.saveToHtml;
    report.savetopdf = edition.saveToPdf;
    report.savetocsv = edition.saveToCsv;
    report.savetogooglesheet = edition.saveToGoogleSheet;
    report.hmackey = edition.reportHmacKey;
    if (!edition.htmlFilename.empty()) report.filename = edition.htmlFilename;
    if (!edition.pdfFilename.empty()) report.pdffilename = edition.pdfFilename;
    if (!edition.csvFilename.empty()) report.csvfilename = edition.csvFilename;
    if (!edition.googleSheetUrl.empty()) report.googlesheeturl = edition.googleSheetUrl;
}

void QuizSettings::Populate(const Json& block) {
    AuthoredJson json(block, "The quiz's \"Settings\"");
    json.Read("quizname", quizname);
    json.Read("scoretopass", scoretopass);
    json.Read("scoringmode", scoringmode);
    std::string usualRetention = scoreretention;
    json.ReadChoice("scoreretention", scoreretention, {"first", "last", "best"});
    json.Read("pointsonretry", pointsonretry);
    if (scoreretention == usualRetention && !pointsonretry) scoreretention = "first";
    json.Read("allowretry", allowretry);
    json.Read("resetonretry", resetonretry);
    json.Read("showscore", showscore);
    json.Read("randomize", randomize);
    json.Read("allowresume", allowresume);
    json.Read("maxattempts", maxattempts);
    json.Read("timelimit", timelimit);
    json.ReadChoice("timelimitaction", timelimitaction, {"submit", "warn", "continue"});
    json.Read("completionthreshold", completionthreshold);
    json.ReadChoice("lessonmode", lessonmode, {"normal", "review", "browse"});
    json.Read("credit", credit);
    if (auto* nested = json.Nested("report"))
        PopulateReport(report, AuthoredJson(*nested, "The \"report\" of the quiz's \"Settings\""));
    json.TellOfUnread();
}

void QuizSettings::Initialize() {
    const AppQuestionSettings& edition = Customization::Get().appQuestionSettings;
    CompleteFormat(report.csvformat, edition.csvFormat);
    CompleteFormat(report.googlesheetformat, edition.googleSheetFormat);
}

} // namespace lumora
