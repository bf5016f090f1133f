/*
 * Gives quizzes their defaults, which count where a tour is silent. The first group rules
 * answering, scoring, time and attempts, the second decides which reports are made and where they
 * go, and the last brings back older behaviour. Reports start out forbidden, and so does each of
 * their formats.
 */
#pragma once

#include "foundation/edition/SettingsClass.h"

#include <string>

namespace lumora {

/// How quizzes behave where a tour does not say it, and which reports they make.
class AppQuestionSettings : public SettingsClass {
public:
    using SettingsClass::SettingsClass;

    SETTING(bool, allowQuestionsWhenControlled, false, "questions can be answered while a guide leads");
    SETTING(bool, allowRetry, true, "a question can be answered again");
    SETTING(bool, resetOnRetry, false, "the earlier answer is forgotten then");
    SETTING(bool, pointsOnRetry, true, "a later answer still brings points");
    // Held as text, so the compiler does not catch a misspelt value; the same goes for
    // timeLimitAction, lessonMode and credit.
    SETTING(std::string, scoreRetention, "last", "which attempt counts");
    SETTING(bool, showScore, true, "the player tells the visitor their points");
    SETTING(bool, randomize, false, "the answers of each question are shuffled");
    SETTING(bool, allowResume, true, "an interrupted quiz goes on where it was");
    SETTING(float, timeLimit, 0, "seconds for the whole quiz; 0: no limit");
    SETTING(std::string, timeLimitAction, "submit", "what happens after them");
    SETTING(int, maxAttempts, 0, "how often a question can be answered; 0: no limit");
    // A fraction, not a percentage: in a quiz of ten questions 1 asks for all ten, and 0.5 for
    // five.
    SETTING(float, completionThreshold, 1, "the part that must be answered to complete it");
    SETTING(std::string, lessonMode, "normal", "what learning records call the lesson's mode");
    SETTING(std::string, credit, "credit", "whether the attempt counts in learning records");

    SETTING(bool, allowReports, false, "reports may be made");
    SETTING(bool, allowHtmlReport, false, "as web pages");
    SETTING(bool, allowPdfReport, false, "as PDF");
    SETTING(bool, allowCsvReport, false, "as tables");
    SETTING(bool, allowGoogleReport, false, "as rows of an online spreadsheet");
    // Although this starts as true, allowReports and the format switches start as false, so an
    // edition must allow reports before the end of a quiz can make one.
    SETTING(bool, autoCreateReport, true, "a quiz that ends makes its reports");
    SETTING(bool, saveToHtml, false, "a web page is written");
    SETTING(std::string, htmlFilename, "", "into this file");
    SETTING(bool, saveToPdf, false, "a PDF is written");
    SETTING(std::string, pdfFilename, "Reports/Report.pdf", "into this file");
    SETTING(bool, saveToCsv, false, "a table is written");
    SETTING(std::string, csvFilename, "", "into this file");
    SETTING(std::string, csvFormat, "", "its columns, as JSON");
    SETTING(bool, saveToGoogleSheet, false, "rows are sent to a spreadsheet");
    SETTING(std::string, googleSheetUrl, "", "at this address");
    SETTING(std::string, googleSheetFormat, "", "its columns, as JSON");
    // SECRET takes a name and a description only; unlike SETTING it gives neither a type nor a
    // default here.
    SECRET(googleSheetApiKey, "key of that spreadsheet");
    SECRET(reportHmacKey, "signs reports of quizzes that have no key of their own");

    SETTING(bool, legacyQuizActionOrder, false, "actions run in their older order");
    SETTING(bool, legacyQuizCancelFiresAfter, false, "closing a question runs its last actions too");
    SETTING(bool, legacyQuizReopenReadOnly, false, "an answered question opens again, to be read only");
};

} // namespace lumora
