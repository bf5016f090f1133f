#pragma once

#include "engine/base/Json.h"

#include <string>
#include <string_view>
#include <vector>

namespace lumora {

struct ReportColumn {
    /// Its heading, and a text with placeholders.
    std::string name, value;
};

/// The columns of a table that gets a row for each quiz.
struct ReportFormat {
    std::vector<ReportColumn> columns;

    /// `{"columns": [{"name": ..., "value": ...}]}`. What can't be read leaves them, and the log says so.
    void SetFormatFromJson(std::string_view json);
    void SetFormatDefaults();
};

/// Which reports a quiz makes, and where they go. Files are named from the configuration folder.
struct Report {
    std::string title = "Quiz Report";
    bool allowsummary = true, allowdetails = true;
    bool fileoverwrite = true, fileincrement = true;
    /// Signs them.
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

/// What holds for a tour's whole quiz: the edition's choice, unless the tour says otherwise. The names are those of its
/// "Settings" block: docs/tours.md.
struct QuizSettings {
    /// With the edition's values.
    QuizSettings();
    /// Takes what the tour says. Throws at a member that does not fit, and keeps what came before.
    void Populate(const Json& block);
    /// Afterwards: tables without columns get the edition's, else the usual ones.
    void Initialize();

    std::string quizname;
    float scoretopass = 0;
    /// "dynamic": the most that can be had is what the answered questions are worth.
    std::string scoringmode;
    /// Which answer counts: "first", "last" or "best".
    std::string scoreretention;
    bool allowretry, resetonretry, randomize, allowresume;
    /// Off: the player itself tells nobody their points. A question's own "showscore" still does.
    bool showscore;
    /// For each question; below 1: no limit.
    int maxattempts;
    /// Seconds; 0: none. Its action is "submit", which ends the quiz, "warn" or "continue".
    float timelimit;
    std::string timelimitaction;
    /// The share of answered questions that completes the quiz.
    float completionthreshold;
    /// "normal", "review" or "browse"; and "credit" where the attempt counts.
    std::string lessonmode, credit;
    Report report;

private:
    void GetDefaults();
    /// Off, it is the older way to say "first".
    bool pointsonretry;
};

} // namespace lumora
