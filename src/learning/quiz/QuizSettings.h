#pragma once

#include "engine/base/Json.h"

#include <string>
#include <string_view>
#include <vector>

namespace lumora {

struct ReportColumn {
    /// The column's heading, and a text with placeholders.
    std::string name, value;
};

/// The columns of a table with a row for each quiz.
struct ReportFormat {
    std::vector<ReportColumn> columns;
    /// They are those of SetFormatDefaults.
    bool areUsual = false;

    /// Reads `{"columns": [{"name": ..., "value": ...}]}`. When that fails, the columns stay and the log says so.
    void SetFormatFromJson(std::string_view json);
    /// One of them holds the time of this call.
    void SetFormatDefaults();
};

/// The reports that a quiz makes, and their places. Paths are relative to the configuration folder, and the template's
/// to the folder that has the settings of this device.
struct Report {
    std::string title = "Quiz Report";
    bool allowsummary = true, allowdetails = true;
    bool fileoverwrite = true, fileincrement = true;
    /// The key that signs the reports.
    std::string hmackey;

    bool filesave = true;
    std::string filename = "Reports/Report.html";
    /// "template" in the JSON.
    std::string templatePath = "Settings/Templates/ReportTemplate.html";

    bool savetopdf = false;
    std::string pdffilename = "Reports/Report.pdf";

    bool savetocsv = false;
    std::string csvfilename = "Reports/Report.csv";
    ReportFormat csvformat;

    bool savetogooglesheet = false;
    /// Still a pattern while it holds "%%deploymentid%%".
    std::string googlesheeturl = "https://script.invalid/macros/s/%%deploymentid%%/exec";
    ReportFormat googlesheetformat;

    std::string emailto, emailfrom, emailreplyto;
    std::string emailsubject = "Quiz Report", emailbody = "Please find the Quiz Report attached";
};

/// The settings for a tour's whole quiz: the edition's, unless the tour has others. The names are those of its
/// "Settings" block: docs/tours.md.
struct QuizSettings {
    /// Starts with the edition's values.
    QuizSettings();
    /// Takes the tour's values. Throws at an invalid member, and keeps the ones before it.
    void Populate(const Json& block);
    /// Call this afterwards, and for each next user: tables without columns get the edition's, else the usual ones.
    void Initialize();

    std::string quizname;
    float scoretopass = 0;
    /// "dynamic": the highest possible score is the worth of the answered questions.
    std::string scoringmode;
    /// Which answer counts: "first", "last" or "best".
    std::string scoreretention;
    bool allowretry, resetonretry, randomize, allowresume;
    /// Off: the player itself does not show users their points. A question's own "showscore" still does.
    bool showscore;
    /// The most attempts for a question; below 1: no limit.
    int maxattempts;
    /// In seconds; 0: no limit. The action is "submit", which ends the quiz, "warn" or "continue".
    float timelimit;
    std::string timelimitaction;
    /// The share of answered questions that completes the quiz.
    float completionthreshold;
    /// "normal", "review" or "browse"; and "credit" where the attempt counts.
    std::string lessonmode, credit;
    Report report;

private:
    void GetDefaults();
    /// The older setting: off means the same as "first".
    bool pointsonretry;
};

} // namespace lumora
